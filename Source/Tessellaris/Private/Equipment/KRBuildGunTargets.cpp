/*
 * Answers what the build gun asks about an actor it aims at, and looks after the helper objects
 * that it puts into the world. The tests build on each other: IsGone() uses IsIdleTemporary(),
 * which uses IsLightweightTemporary(). An instance converter is added, moved and removed through
 * the lightweight subsystem, while the caller keeps the only state, its reference to the
 * converter.
 */
#include "Equipment/KRBuildGunTargets.h"

#include "Blueprints/KRBlueprintProxy.h"
#include "Buildables/KRBuildable.h"
#include "Components/BoxComponent.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "Hologram/HologramHelpers.h"
#include "Progression/KRRecipe.h"
#include "WheeledVehicles/KRVehicle.h"

TSubclassOf<UKRItemDescriptor> KRBuildGunTargets::GetBuiltWithDescriptor( const AActor* actor )
{
	if( const AKRBuildable* const Buildable = Cast<AKRBuildable>( actor ) )
	{
		return Buildable->GetBuiltWithDescriptor();
	}
	const AKRVehicle* const Vehicle = Cast<AKRVehicle>( actor );
	return Vehicle ? Vehicle->GetBuiltWithDescriptor().Get() : nullptr;
}

// Asking the class also finds an interface that was added in a Blueprint, which a C++ cast to the
// interface would miss.
bool KRBuildGunTargets::HasDismantleInterface( const AActor& actor ) { return actor.GetClass()->ImplementsInterface( UKRDismantleInterface::StaticClass() ); }

bool KRBuildGunTargets::IsGone( const AActor& actor )
{
	const AKRBuildable* const Buildable = Cast<AKRBuildable>( &actor );
	// Only a building can be dismantled or be a temporary. For any other actor its validity alone
	// decides.
	return !IsValid( &actor ) || ( Buildable && Buildable->GetIsDismantled() ) || IsIdleTemporary( &actor );
}

bool KRBuildGunTargets::IsLightweightTemporary( const AActor* actor )
{
	const AKRBuildable* const Buildable = Cast<AKRBuildable>( actor );
	return Buildable && Buildable->GetIsLightweightTemporary();
}

bool KRBuildGunTargets::IsIdleTemporary( const AActor* actor )
{
	// The checked cast cannot fail, because the test before it lets only buildings through.
	return IsLightweightTemporary( actor ) && CastChecked<AKRBuildable>( actor )->GetLightweightRuntimeIndex() == INDEX_NONE;
}

TArray<FInventoryStack> KRBuildGunTargets::GetRecipeRefund( TSubclassOf<UKRRecipe> recipe )
{
	TArray<FInventoryStack> Refund;
	for( const FItemAmount& Ingredient : recipe ? UKRRecipe::GetIngredients( recipe ) : TArray<FItemAmount>() )
	{
		// Keeps empty stacks out of the refund: ingredients with the amounts 5 and 0 give one
		// stack of 5.
		if( Ingredient.Amount > 0 )
		{
			Refund.Emplace( Ingredient.Amount, Ingredient.ItemClass );
		}
	}
	return Refund;
}

UStaticMeshComponent* KRBuildGunTargets::CreateBoundsMesh( const AKRBlueprintProxy& proxy )
{
	const UBoxComponent& Bounds = *proxy.GetBoundingBox();
	return FHologramHelpers::CreateBoxMeshComponent( proxy.GetRootComponent(), Bounds.GetRelativeTransform(), Bounds.GetScaledBoxExtent() );
}

AActor* KRBuildGunTargets::AddInstanceConverter( UWorld* world, float radius, const FTransform& transform )
{
	AKRLightweightBuildableSubsystem* const Lightweights = AKRLightweightBuildableSubsystem::Get( world );
	return Lightweights ? Lightweights->AddInstanceConverterInstigator( radius, nullptr, transform ) : nullptr;
}

void KRBuildGunTargets::MoveInstanceConverter( AActor* converter, const FVector& location )
{
	// A converter that was never created, or is already destroyed, skips the lookup and is
	// ignored.
	if( AKRLightweightBuildableSubsystem* const Lightweights = IsValid( converter ) ? AKRLightweightBuildableSubsystem::Get( converter ) : nullptr )
	{
		Lightweights->SetInstanceInstigatorLocation( converter, location );
	}
}

void KRBuildGunTargets::RemoveInstanceConverter( TObjectPtr<AActor>& converter )
{
	if( IsValid( converter ) )
	{
		if( AKRLightweightBuildableSubsystem* const Lightweights = AKRLightweightBuildableSubsystem::Get( converter->GetWorld() ) )
		{
			// The subsystem has to let go of the converter while the actor still exists, so this
			// comes before Destroy().
			Lightweights->RemoveInstanceConverterInstigator( converter );
		}
		converter->Destroy();
	}
	// Also cleared when the actor was already destroyed, so the caller is not left with a stale
	// reference.
	converter = nullptr;
}
