#include "Equipment/KRBuildGunBuild.h"

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Buildables/KRBuildable.h"
#include "Components/BoxComponent.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRHologram.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildGunBuild )

/** Returns the building that an overlapped body belongs to; null for lightweight buildings and for all other actors. */
static AKRBuildable* FindDetectedBuilding( UPrimitiveComponent* component, int32 bodyIndex )
{
	FHitResult Hit( component ? component->GetOwner() : nullptr, component, FVector::ZeroVector, FVector::ZeroVector );
	Hit.Item = bodyIndex;
	AKRBuildable* const Building = Cast<AKRBuildable>( FHologramHelpers::GetHitActor( Hit ) );
	return Building && !Building->GetIsLightweightTemporary() && !Building->ManagedByLightweightBuildableSubsystem() ? Building : nullptr;
}

void UKRBuildGunStateBuild::OnClearanceDetectorAdded( UBoxComponent* detector )
{
	detector->OnComponentBeginOverlap.AddUniqueDynamic( this, &UKRBuildGunStateBuild::BeginClearanceDetectorOverlap );
	detector->OnComponentEndOverlap.AddUniqueDynamic( this, &UKRBuildGunStateBuild::EndClearanceDetectorOverlap );
	for( const FOverlapInfo& Overlap : detector->GetOverlapInfos() )
	{
		const FHitResult& Hit = Overlap.OverlapInfo;
		BeginClearanceDetectorOverlap( detector, Hit.GetActor(), Hit.GetComponent(), Overlap.GetBodyIndex(), Overlap.bFromSweep, Hit );
	}
}

void UKRBuildGunStateBuild::BeginClearanceDetectorOverlap( UPrimitiveComponent* overlappedComponent, AActor* otherActor, UPrimitiveComponent* otherComponent,
	int32 otherBodyIndex, bool fromSweep, const FHitResult& sweepResult )
{
	if( AKRBuildable* const Building = FindDetectedBuilding( otherComponent, otherBodyIndex ) )
	{
		CastChecked<AKRHologram>( overlappedComponent->GetOwner() )->OnNearbyBuildableOverlapBegin( Building );
	}
}

void UKRBuildGunStateBuild::EndClearanceDetectorOverlap(
	UPrimitiveComponent* overlappedComponent, AActor* otherActor, UPrimitiveComponent* otherComponent, int32 otherBodyIndex )
{
	AKRBuildable* const Building = FindDetectedBuilding( otherComponent, otherBodyIndex );
	const auto IsOfSameBuilding = [ Building ]( const FOverlapInfo& overlap )
	{ return FindDetectedBuilding( overlap.OverlapInfo.GetComponent(), overlap.GetBodyIndex() ) == Building; };
	if( Building && !overlappedComponent->GetOverlapInfos().ContainsByPredicate( IsOfSameBuilding ) )
	{
		CastChecked<AKRHologram>( overlappedComponent->GetOwner() )->OnNearbyBuildableOverlapEnd( Building );
	}
}
