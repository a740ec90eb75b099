#include "Equipment/KRDowsingStick.h"

#include "Components/SceneComponent.h"
#include "EngineUtils.h"
#include "World/KRWaterVolume.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDowsingStick )

void AKRDowsingStick::Tick( float deltaSeconds )
{
	if( mWaterVolumes.IsEmpty() )
	{
		for( TActorIterator<AKRWaterVolume> It( GetWorld() ); It; ++It )
		{
			mWaterVolumes.Add( *It );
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
