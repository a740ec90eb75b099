/*
 * Searches the world's water volumes for the nearest one, a few per tick, so that the cost of a
 * search is spread over frames. ExamineNextVolume keeps the running best, and mWaterLocation
 * changes only once a whole pass over the list has ended.
 */
#include "Equipment/KRDowsingStick.h"

#include "Components/SceneComponent.h"
#include "KRActorIndex.h"
#include "World/KRWaterVolume.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDowsingStick )

void AKRDowsingStick::Tick( float deltaSeconds )
{
	if( mWaterVolumes.IsEmpty() )
	{
		for( AKRWaterVolume* const Volume : UKRActorIndex::Find<AKRWaterVolume>( GetWorld() ) )
		{
			mWaterVolumes.Add( Volume );
		}
	}
	for( int32 Step = 0; Step < mNumVolumesPerTick && !mWaterVolumes.IsEmpty(); ++Step )
	{
		ExamineNextVolume();
	}
}

void AKRDowsingStick::ExamineNextVolume()
{
	if( const AActor* const Volume = mWaterVolumes[ mNextIndex ]; IsValid( Volume ) )
	{
		const double Radius = Volume->GetRootComponent()->Bounds.SphereRadius;
		// Squared distance less squared radius needs no root: 1000 away with a radius of 600 gives
		// 640000.
		const float Value = float( FVector::DistSquared( Volume->GetActorLocation(), GetActorLocation() ) - FMath::Square( Radius ) );
		if( mBestValue <= 1.f || mBestValue > Value )
		{
			mBestValue = Value;
			mBestIndex = mNextIndex;
		}
	}
	if( ++mNextIndex < mWaterVolumes.Num() )
	{
		return;
	}
	if( const AActor* const Best = mWaterVolumes[ mBestIndex ]; IsValid( Best ) )
	{
		mWaterLocation = Best->GetActorLocation();
	}
	mNextIndex = 0;
	mBestValue = 0.f;
}
