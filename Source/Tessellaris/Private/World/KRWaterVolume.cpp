#include "World/KRWaterVolume.h"

#include "Components/BrushComponent.h"
#include "Resources/KRResourceDescriptor.h"
#include "Resources/KRResourceSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRWaterVolume)

AKRWaterVolume::AKRWaterVolume() { bWaterVolume = true; }

void AKRWaterVolume::OnConstruction( const FTransform& transform )
{
	Super::OnConstruction( transform );
	LoadResourceClass();
}

void AKRWaterVolume::PostLoad()
{
	Super::PostLoad();
	// A volume that comes with a map is not constructed in the game.
	LoadResourceClass();
}

void AKRWaterVolume::LoadResourceClass() { mResourceClass = GetDefault<UKRResourceSettings>()->mWaterResourceDescriptor.LoadSynchronous(); }

float AKRWaterVolume::GetExtractionSpeedMultiplier() const { return UKRResourceDescriptor::GetCollectSpeedMultiplier( mResourceClass ); }

FVector AKRWaterVolume::GetPlacementLocation( const FVector& hitLocation ) const
{
	FVector Closest;
	return GetBrushComponent()->GetClosestPointOnCollision( hitLocation, Closest ) > 0.f ? Closest : hitLocation;
}
