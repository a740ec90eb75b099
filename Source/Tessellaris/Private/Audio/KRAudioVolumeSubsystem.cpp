/*
 * Tells ambient and water volumes each tick where the local player is. UpdateWorld takes the
 * listener and eye positions once, then goes through both lists in parallel. The worker threads
 * only measure and decide; every change to a volume is posted to the game thread as a task. Such a
 * task runs later, so it carries copies of the values it needs and checks the significance of its
 * volume again.
 */
#include "Audio/KRAudioVolumeSubsystem.h"

#include "AkComponent.h"
#include "Async/ParallelFor.h"
#include "Audio/KRAmbientSettings.h"
#include "Audio/KRAmbientVolume.h"
#include "Components/BrushComponent.h"
#include "Engine/Engine.h"
#include "Engine/World.h"
#include "KRGameThread.h"
#include "KRWorldSettings.h"
#include "Math/RotationMatrix.h"
#include "Player/KRPlayerController.h"
#include "World/KRWaterVolume.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAudioVolumeSubsystem )

AKRAudioVolumeSubsystem::AKRAudioVolumeSubsystem()
{
	PrimaryActorTick.bCanEverTick = true;
	// Runs after physics, so that the positions are those of the current frame.
	PrimaryActorTick.TickGroup = TG_PostPhysics;
}

AKRAudioVolumeSubsystem* AKRAudioVolumeSubsystem::Get( UWorld* world )
{
	return AKRWorldSettings::FindSubsystem( world, &AKRWorldSettings::mAudioVolumeSubsystem );
}

AKRAudioVolumeSubsystem* AKRAudioVolumeSubsystem::Get( const UObject* worldContext )
{
	return AKRWorldSettings::FindSubsystem( worldContext, &AKRWorldSettings::mAudioVolumeSubsystem );
}

void AKRAudioVolumeSubsystem::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	if( ShouldUpdateWorld( GetWorld() ) )
	{
		UpdateWorld( GetWorld() );
	}
}

// Worlds of other types, such as the editor's own, are left alone.
bool AKRAudioVolumeSubsystem::ShouldUpdateWorld( const UWorld* world ) const
{
	check( IsValid( world ) );
	return world->WorldType == EWorldType::Game || world->WorldType == EWorldType::PIE;
}

/** Calls the function with each volume of the list, in parallel. */
template<class VolumeType> static void ForEachVolumeInParallel( const TArray<TObjectPtr<VolumeType>>& volumes, TFunctionRef<void( VolumeType* )> function )
{
	constexpr int32 NumChunks = 16;
	// Rounds up so that 16 chunks cover the list. With 40 volumes a chunk holds 3: chunk 13 gets
	// the last one, and chunks 14 and 15 start past the end and do nothing. An empty list gives a
	// size of 0 and no calls.
	const int32 ChunkSize = FMath::DivideAndRoundUp( volumes.Num(), NumChunks );
	ParallelFor( NumChunks,
		[ & ]( int32 chunk )
		{
			const int32 End = FMath::Min( ( chunk + 1 ) * ChunkSize, volumes.Num() );
			for( int32 Index = chunk * ChunkSize; Index < End; ++Index )
			{
				function( volumes[ Index ] );
			}
		} );
}

void AKRAudioVolumeSubsystem::UpdateWorld( UWorld* world )
{
	AKRPlayerController* const Controller = Cast<AKRPlayerController>( GEngine->GetFirstLocalPlayerController( world ) );
	const AKRWorldSettings* const Settings = AKRWorldSettings::Get( world );
	// The controller can switch the update off, and the volumes then keep their last state.
	if( !Controller || !Controller->mCanAffectAudioVolumes || !Settings )
	{
		return;
	}

	FVector Eyes, Listener, Front, Right;
	FRotator EyeRotation;
	Controller->GetActorEyesViewPoint( Eyes, EyeRotation );
	Controller->GetAudioListenerPosition( Listener, Front, Right );
	// In Unreal's axes the cross product of front and right points up, which completes the
	// rotation.
	const FRotator ListenerRotation = FMatrix( Front, Right, FVector::CrossProduct( Front, Right ), FVector::ZeroVector ).Rotator();

	// ParallelFor returns only when all chunks are done, so the lambdas may refer to these locals.
	ForEachVolumeInParallel<AKRAmbientVolume>(
		Settings->mAmbientVolumes, [ & ]( AKRAmbientVolume* volume ) { UpdateAmbientVolume( volume, Listener, ListenerRotation ); } );
	ForEachVolumeInParallel<AKRWaterVolume>( Settings->mWaterVolumes, [ & ]( AKRWaterVolume* volume ) { UpdateWaterVolume( volume, Eyes, Controller ); } );
}

// Runs on a worker thread, so it must not change the volume or its component directly.
void AKRAudioVolumeSubsystem::UpdateAmbientVolume( AKRAmbientVolume* volume, const FVector& listener, const FRotator& listenerRotation )
{
	const UKRAmbientSettings* const Settings = volume->GetAmbientSettings();
	const UBrushComponent* const Brush = volume->GetBrushComponent();
	if( !Settings || !volume->IsSignificant() || !Brush )
	{
		return;
	}

	float DistanceSquared = 0.f;
	FVector NearestPoint;
	// The distance is 0 inside the shape. A failed measurement counts as neither inside nor close.
	const bool IsMeasured = Brush->GetSquaredDistanceToCollision( listener, DistanceSquared, NearestPoint );
	if( !IsMeasured )
	{
		UE_LOG( LogTemp, Error, TEXT( "Failed to find distance." ) );
	}
	const bool IsInside = IsMeasured && DistanceSquared <= 0.f;

	// Until the tasks run, the volume may have lost its significance or left the world. Then it keeps its state.
	KRGameThread::Post( volume,
		[ IsInside ]( AKRAmbientVolume& ambientVolume )
		{
			if( ambientVolume.IsSignificant() && ambientVolume.GetAmbientSettings()->GetEnterInnerVolumeEvent() )
			{
				ambientVolume.SetCameraIsInside( IsInside );
			}
		} );
	if( !Settings->GetEnterOuterVolumeEvent() )
	{
		return;
	}

	// Compares squares to avoid a root. With a close distance of 3000, a listener 2500 away is
	// close, since 9,000,000 is more than 6,250,000.
	const bool IsClose = IsMeasured && FMath::Square( volume->GetCloseDistance() ) > DistanceSquared;
	KRGameThread::Post( volume,
		[ IsInside, IsClose, EmitterLocation = IsInside ? listener : NearestPoint, listenerRotation ]( AKRAmbientVolume& ambientVolume )
		{
			if( !ambientVolume.IsSignificant() )
			{
				return;
			}
			ambientVolume.SetCameraIsClose( IsClose );
			if( IsClose )
			{
				// Inside the volume the emitter sits at the listener, so the sound does not fade;
				// outside it sits at the nearest point of the shape and is heard from there.
				ambientVolume.GetAudioComponent()->SetWorldLocation( EmitterLocation );
				if( IsInside && !ambientVolume.GetAmbientSettings()->ShouldIgnoreListenerRotation() )
				{
					// The emitter turns with the listener here, unless the settings want the sound
					// to keep its own direction.
					ambientVolume.GetAudioComponent()->SetWorldRotation( listenerRotation );
				}
			}
		} );
}

void AKRAudioVolumeSubsystem::UpdateWaterVolume( AKRWaterVolume* volume, const FVector& eyes, AKRPlayerController* controller )
{
	if( volume->IsSignificant() && volume->GetAudioSettings() )
	{
		// The controller is held weakly because it may be gone when the task runs; the volume then
		// gets null.
		KRGameThread::Post( volume,
			[ eyes, WeakController = TWeakObjectPtr<AKRPlayerController>( controller ) ]( AKRWaterVolume& waterVolume )
			{
				if( waterVolume.IsSignificant() )
				{
					waterVolume.SetCameraIsInside( waterVolume.EncompassesPoint( eyes ), eyes, WeakController.Get() );
				}
			} );
	}
}
