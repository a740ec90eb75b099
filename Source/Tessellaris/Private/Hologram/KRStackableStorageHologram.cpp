/*
 * Places a storage container either on the ground or on top of another container. The snapped
 * building is the shared state: TrySnapToActor sets or clears it, and IsStacked derives from it,
 * which in turn decides the rotation step and whether the feet are removed.
 */
#include "Hologram/KRStackableStorageHologram.h"

#include "Buildables/KRBuildableStorage.h"
#include "Buildables/KRFactoryLegsComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRStackableStorageHologram )

namespace
{
	// A stacking height at or below this marks a container that doesn't take part in stacking.
	constexpr float MinStackingHeight = 0.0001f;

	/** The aim must be above this share of a container's stacking height to stack on it. */
	constexpr float StackingAimShare = 0.65f;

	/** Once stacked, the hologram stays so while the aim drops by this much. */
	constexpr float StackingAimSlack = 80.f;
}

void AKRStackableStorageHologram::BeginPlay()
{
	Super::BeginPlay();
	if( const AKRBuildableStorage* const Defaults = GetDefaultBuildable<AKRBuildableStorage>() )
	{
		mStackingHeight = Defaults->mStackingHeight;
	}
}

bool AKRStackableStorageHologram::CanStackOn( const AKRBuildableStorage& storage ) const
{
	return mStackingHeight > MinStackingHeight && storage.mStackingHeight > MinStackingHeight;
}

bool AKRStackableStorageHologram::IsStacked() const { return Cast<AKRBuildableStorage>( mSnappedBuilding ) != nullptr; }

bool AKRStackableStorageHologram::IsValidHitResult( const FHitResult& hitResult ) const
{
	const AKRBuildableStorage* const Storage = Cast<AKRBuildableStorage>( hitResult.GetActor() );
	// For a container the stacking rule alone decides, and the base class is asked about other
	// actors.
	return IsValid( Storage ) ? CanStackOn( *Storage ) : Super::IsValidHitResult( hitResult );
}

bool AKRStackableStorageHologram::TrySnapToActor( const FHitResult& hitResult )
{
	AKRBuildableStorage* const Storage = Cast<AKRBuildableStorage>( hitResult.GetActor() );
	if( IsValid( Storage ) && CanStackOn( *Storage ) )
	{
		const FVector Base = Storage->GetActorLocation();
		// The slack keeps the hologram from flickering at the threshold. For a height of 400 the
		// aim must rise above 260 to stack, but on the container already snapped to it may drop to
		// 180.
		const float AimHeight = static_cast<float>( hitResult.Location.Z - Base.Z ) + ( mSnappedBuilding == Storage ? StackingAimSlack : 0.f );
		if( AimHeight > StackingAimShare * Storage->mStackingHeight )
		{
			// This comes first because it makes the rotation step a half turn.
			mSnappedBuilding = Storage;
			// Clearance snapping is off while stacked, and the way out below turns it on again.
			mUseBuildClearanceOverlapSnapp = false;

			// With steps of 180 degrees, scrolling either keeps the yaw of the container below or
			// reverses it.
			const float Yaw = ApplyScrollRotationTo( static_cast<float>( Storage->GetActorRotation().Yaw ) );
			SetActorLocationAndRotation( Base + FVector::UpVector * Storage->mStackingHeight, FRotator( 0.0, Yaw, 0.0 ) );
			ClearFeet();
			return true;
		}
	}

	mSnappedBuilding = nullptr;
	mUseBuildClearanceOverlapSnapp = true;
	return false;
}

int32 AKRStackableStorageHologram::GetRotationStep() const { return IsStacked() ? 180 : Super::GetRotationStep(); }

void AKRStackableStorageHologram::PostConstructMessageDeserialization()
{
	Super::PostConstructMessageDeserialization();
	if( IsStacked() )
	{
		ClearFeet();
	}
}

void AKRStackableStorageHologram::ClearFeet()
{
	if( mLegs )
	{
		mLegs->ClearFeetOffsets();
	}
}
