#include "Hologram/KRHologram.h"

#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Engine/World.h"
#include "Factory/KRBuildableSubsystem.h"
#include "KRLogCategories.h"
#include "Progression/KRRecipe.h"
#include "Resources/KRBuildDescriptor.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRHologram)

static constexpr float PendingConstructionTimeout = 60.f;

AKRHologram* AKRHologram::SpawnHologramFromRecipe( TSubclassOf<UKRRecipe> inRecipe, AActor* hologramOwner, FVector spawnLocation, APawn* hologramInstigator )
{
	// TODO(Hologram): the checks of the recipe with their log lines, and the build class.
	const TSubclassOf<UKRBuildDescriptor> Descriptor = inRecipe ? UKRRecipe::GetDescriptorForRecipe( inRecipe ).Get() : nullptr;
	UClass* const HologramClass = Descriptor ? UKRBuildDescriptor::GetHologramClass( Descriptor ).Get() : nullptr;
	if( !HologramClass || !hologramOwner )
	{
		return nullptr;
	}

	const FTransform Transform( spawnLocation );
	AKRHologram* const Hologram = hologramOwner->GetWorld()->SpawnActorDeferred<AKRHologram>(
		HologramClass, Transform, hologramOwner, hologramInstigator, ESpawnActorCollisionHandlingMethod::AlwaysSpawn );
	if( Hologram )
	{
		Hologram->mRecipe = inRecipe;
		Hologram->FinishSpawning( Transform );
	}
	return Hologram;
}

void AKRHologram::SetupPendingConstructionHologram( AKRHologram* from )
{
	// TODO(Hologram): copy the construct state of the other hologram.
	FTimerHandle Timeout;
	GetWorldTimerManager().SetTimer( Timeout, this, &AKRHologram::OnPendingConstructionTimedOut, PendingConstructionTimeout, false );
}

void AKRHologram::OnPendingConstructionTimedOut()
{
	UE_LOG( LogTemp, Warning, TEXT( "(%s) pending Hologram was timed out" ), *GetName() );
	if( AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get( GetWorld() ) )
	{
		Subsystem->RemovePendingConstructionHologram( mConstructionID );
	}
}
