/*
 * Shows the state of a building through mesh animation, particles, sound and loops played by
 * content. Changes of production, boost and significance, as well as dismantling, lead to
 * UpdateAlienOverclockingEffects, which compares what is wanted with what is running and starts or
 * stops the effects only when the two differ. The animation functions work on the mesh list that
 * BeginPlay fills, so they do nothing before that. The idling and production loops keep a flag
 * each, change it at once and post the content call to the game thread.
 */
#include "Buildables/KRBuildableFactory.h"

#include "AkComponent.h"
#include "AkGameplayStatics.h"
#include "Buildables/KRBuildableSparseDataObject.h"
#include "Buildables/KRFAnimInstanceFactory.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "Engine/StaticMeshSocket.h"
#include "KRGameThread.h"
#include "KRLogCategories.h"
#include "NiagaraComponent.h"
#include "NiagaraFunctionLibrary.h"

/** Returns the number that the first run of digits in a socket's name spells, or INDEX_NONE if there is none. */
static int32 ParseBoostSocketNumber( const FString& name )
{
	for( int32 Index = 0; Index < name.Len(); ++Index )
	{
		if( FChar::IsDigit( name[ Index ] ) )
		{
			// Atoi stops at the first character that is not a digit, so "AOP_02_b" gives 2. The
			// first digits in the whole name count, even before the prefix: "Fan3_AOP_1" gives 3.
			return FCString::Atoi( *name + Index );
		}
	}
	return INDEX_NONE;
}

// ---------------------------------------------------------------------------------------------------------------------
// Changes of state

void AKRBuildableFactory::OnHasPowerChanged_Native( bool newHasPower )
{
	if( mHasScriptHasPowerChanged )
	{
		OnHasPowerChanged( newHasPower );
	}
	ApplyHasPowerCustomData();
}

void AKRBuildableFactory::OnIsProducingChanged_Native( bool newIsProducing )
{
	// A building with a shutdown animation keeps its meshes animating after it stops, because
	// pausing them would freeze that animation. A start resumes the meshes in either case.
	if( newIsProducing || !mDoesHaveShutdownAnimation )
	{
		SetMeshAnimationsPaused( !newIsProducing );
	}
	UpdateAlienOverclockingEffects();
	if( mHasScriptIsProducingChanged )
	{
		OnIsProducingChanged( newIsProducing );
	}
}

void AKRBuildableFactory::OnCurrentProductionBoostChanged_Implementation( float newProductionBoost ) { UpdateAlienOverclockingEffects(); }

void AKRBuildableFactory::Dismantle_Implementation()
{
	Super::Dismantle_Implementation();
	// Checked after the parent's dismantling, since a dismantled building wants no effects even if
	// it was producing a moment ago.
	UpdateAlienOverclockingEffects();
}

void AKRBuildableFactory::Tick( float dt )
{
	Super::Tick( dt );
	NativeUpdateEffects( dt );
}

void AKRBuildableFactory::NativeUpdateEffects( float dt )
{
	if( !GetIsSignificant() || mEffectUpdateInterval <= 0.f || !IsProducing() )
	{
		return;
	}
	// With an interval of 0.5 and ticks of 0.2, content is called on the third tick, at 0.6. It
	// receives the 0.2 of that tick, and the 0.1 beyond the interval is dropped. While the
	// building is insignificant or stopped, the timer keeps its value.
	mEffectUpdateTimer += dt;
	if( mEffectUpdateTimer >= mEffectUpdateInterval )
	{
		ReceiveUpdateEffects( dt );
		mEffectUpdateTimer = 0.f;
	}
}

void AKRBuildableFactory::SetMeshAnimationsPaused( bool paused )
{
	for( USkeletalMeshComponent* const Mesh : mCachedSkeletalMeshes )
	{
		UKRFAnimInstanceFactory::EnableAnimationState( Mesh, !paused );
	}
}

void AKRBuildableFactory::UpdateAnimTickOption( EVisibilityBasedAnimTickOption newOption )
{
	for( USkeletalMeshComponent* const Mesh : mCachedSkeletalMeshes )
	{
		if( Mesh )
		{
			Mesh->VisibilityBasedAnimTickOption = newOption;
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Significance

void AKRBuildableFactory::GainedSignificance_Native()
{
	if( !mIsSignificant )
	{
		// Execute_ goes through the interface, so an override in content runs as well. The test
		// above keeps a repeated notice from acquiring the decorator again.
		Execute_GainedSignificance( this );
	}
}

void AKRBuildableFactory::LostSignificance_Native()
{
	if( mIsSignificant )
	{
		Execute_LostSignificance( this );
	}
}

void AKRBuildableFactory::GainedSignificance_Implementation()
{
	// Set before the early return, so that the end of the build effect finds the building
	// significant and can finish the work skipped here.
	mIsSignificant = true;
	if( mIsPlayingBuildEffect )
	{
		return; // The end of the build effect calls this function again.
	}
	UpdateAlienOverclockingEffects();
	AcquireDecoratorForLocalPlayer();
}

void AKRBuildableFactory::LostSignificance_Implementation()
{
	// Cleared first, because the update below asks whether the building is significant and would
	// otherwise leave the effects running.
	mIsSignificant = false;
	UpdateAlienOverclockingEffects();
	ReleaseDecoratorForLocalPlayer();
}

void AKRBuildableFactory::OnBuildEffectFinished()
{
	Super::OnBuildEffectFinished();
	if( GetIsSignificant() )
	{
		// Calls the implementation directly, because mIsSignificant is already true and
		// GainedSignificance_Native would do nothing.
		GainedSignificance_Implementation();
	}
}

void AKRBuildableFactory::OnBuildEffectActorFinished()
{
	Super::OnBuildEffectActorFinished();
	if( GetIsSignificant() )
	{
		GainedSignificance_Implementation();
	}
}

void AKRBuildableFactory::UpdateSignificanceTickRate_Implementation( float NewTickRate, bool bTickEnabled )
{
	// The actor tick is switched whether or not the tick rate is managed; the meshes below follow
	// only if it is. A building that can never tick is left alone.
	if( PrimaryActorTick.bCanEverTick && IsActorTickEnabled() != bTickEnabled )
	{
		SetActorTickEnabled( bTickEnabled );
	}
	if( !mIsTickRateManaged )
	{
		return;
	}
	for( USkeletalMeshComponent* const Mesh : TInlineComponentArray<USkeletalMeshComponent*>( this ) )
	{
		if( Mesh->IsComponentTickEnabled() != bTickEnabled )
		{
			Mesh->SetComponentTickEnabled( bTickEnabled );
		}
		// The rate is used as an interval in seconds, so a larger value means fewer ticks, and 0
		// means a tick every frame.
		Mesh->SetComponentTickInterval( NewTickRate );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The effects of a production boost

void AKRBuildableFactory::UpdateAlienOverclockingEffects()
{
	// Call this function after a change of any of these inputs. Repeated calls do no harm, since
	// nothing happens while the wish and the active flag agree.
	const bool IsWanted = !mIsDismantled && GetIsSignificant() && IsProducing() && mIsAlienOverclocked;
	if( IsWanted && !mAlienOverclockingEffectsActive )
	{
		StartAlienOverclockingEffects();
	}
	else if( !IsWanted && mAlienOverclockingEffectsActive )
	{
		StopAlienOverclockingEffects();
	}
}

void AKRBuildableFactory::StartAlienOverclockingEffects()
{
	UStaticMesh* Mesh = nullptr;
	FTransform MeshTransform = FTransform::Identity;
	GetAlienOverClockingSourceMesh( Mesh, MeshTransform );
	if( Mesh )
	{
		TArray<UNiagaraSystem*> Systems;
		TArray<FTransform> Transforms;
		GetAlienOverClockingEffectLocations( Mesh, MeshTransform, Systems, Transforms );
		TrySpawnAlienOverClockingEffects( Systems, Transforms );
	}
	// Set even when there was no mesh and nothing was spawned, so that later updates do not search
	// again. Stopping copes with that: the effect list is empty and the sound is skipped if there
	// is none.
	mAlienOverclockingEffectsActive = true;
}

void AKRBuildableFactory::StopAlienOverclockingEffects()
{
	TryCleanupAlienOverClockingEffects();
	mAlienOverclockingEffectsActive = false;
}

void AKRBuildableFactory::GetAlienOverClockingEffectLocations(
	const UStaticMesh* mesh, const FTransform& meshTransform, TArray<UNiagaraSystem*>& out_systems, TArray<FTransform>& out_transforms ) const
{
	// The two output arrays grow together, so an index in one belongs to the same index in the
	// other. Without a mesh or sparse data both stay as they were passed in.
	const UKRBuildableSparseDataObject* const Data = GetBuildableSparseData();
	if( !mesh || !Data )
	{
		return;
	}
	for( const UStaticMeshSocket* const Socket : mesh->Sockets )
	{
		const FString Name = Socket ? Socket->SocketName.ToString() : FString();
		// The number is an index into AlienOverClockingParticles: "AOP_1" picks entry 1. A name
		// without digits gives INDEX_NONE, which is no valid index. A null socket has an empty
		// name and drops out the same way, before it is dereferenced.
		const int32 Number = ParseBoostSocketNumber( Name );
		if( Name.Contains( TEXT( "AOP_" ), ESearchCase::IgnoreCase ) && Data->AlienOverClockingParticles.IsValidIndex( Number ) )
		{
			out_systems.Add( Data->AlienOverClockingParticles[ Number ] );
			// Unreal applies the left transform first, so this goes from the socket through the
			// mesh into the space of the building. The spawning code then adds the actor
			// transform, which is why meshTransform must be relative to the actor.
			out_transforms.Add( FTransform( Socket->RelativeRotation, Socket->RelativeLocation, Socket->RelativeScale ) * meshTransform );
		}
	}
}

void AKRBuildableFactory::TrySpawnAlienOverClockingEffects_Implementation( const TArray<UNiagaraSystem*>& systems, const TArray<FTransform>& transforms )
{
	// The lists may come from content with different lengths; entries without a partner are
	// ignored.
	for( int32 Index = 0; Index < FMath::Min( systems.Num(), transforms.Num() ); ++Index )
	{
		const FTransform InWorld = transforms[ Index ] * GetActorTransform();
		// Only location and rotation are passed on, so the scale of a socket does not affect its
		// effect.
		mAlienOverClockingParticleEffects.Add(
			UNiagaraFunctionLibrary::SpawnSystemAtLocation( this, systems[ Index ], InWorld.GetLocation(), InWorld.Rotator() ) );
	}
	SpawnAlienOverClockingSound();
}

void AKRBuildableFactory::SpawnAlienOverClockingSound()
{
	const UKRBuildableSparseDataObject* const Data = GetBuildableSparseData();
	if( !Data )
	{
		return;
	}
	// The loop needs both the event and the switch value. If either is missing, the sound is left
	// out with an error, but the particles already spawned stay.
	if( !Data->AlienOverClockingLayeredLoopingEvent || !Data->AlienOverclockingSweetenerValue )
	{
		UE_LOG( LogGame, Error, TEXT( "Missing alien OC data in sparse object for Buildable '%s'" ), *GetPathName() );
		return;
	}

	// The previous loop was told to stop, but its component was kept so that it could fade out.
	if( IsValid( mAlienOverClockingLayerSFXComponent ) )
	{
		// A restart soon after a stop therefore cuts the old fade short, and two loops do not
		// overlap.
		mAlienOverClockingLayerSFXComponent->DestroyComponent();
	}
	const FVector Location = GetActorLocation() + FVector( 0.0, 0.0, Data->AlienOverClockingZOffset );
	UAkComponent* const Sound = UAkGameplayStatics::SpawnAkComponentAtLocation(
		this, Data->AlienOverClockingLayeredLoopingEvent, Location, FRotator::ZeroRotator, true );
	mAlienOverClockingLayerSFXComponent = Sound;
	if( Sound )
	{
		Sound->SetAttenuationScalingFactor( Data->AlienOverClockingAttenuationScalingFactor );
		Sound->SetRTPCValue( TEXT( "RTPC_F_AlienOverclockingDb" ), Data->AlienOverClockingVolumeDB_RTPC );
		Sound->SetRTPCValue( TEXT( "RTPC_F_AlienOverclocking_Highpass" ), Data->AlienOverClockingHighpass_RTPC );
		Sound->SetRTPCValue( TEXT( "RTPC_F_AlienOverclocking_Pitch" ), Data->AlienOverClockingPitch_RTPC );
		Sound->SetSwitch( Data->AlienOverclockingSweetenerValue );
	}
}

void AKRBuildableFactory::TryCleanupAlienOverClockingEffects_Implementation()
{
	for( UNiagaraComponent* const Effect : mAlienOverClockingParticleEffects )
	{
		if( IsValid( Effect ) )
		{
			// Deactivate ends the emission but lets living particles finish, and auto-destroy then
			// removes the component. The building can forget the effects at once and empty its
			// list.
			Effect->SetAutoDestroy( true );
			Effect->Deactivate();
		}
	}
	mAlienOverClockingParticleEffects.Empty();

	if( !IsValid( mAlienOverClockingLayerSFXComponent ) )
	{
		return;
	}
	const UKRBuildableSparseDataObject* const Data = GetBuildableSparseData();
	// With a stop event the component and its pointer are kept, because destroying the component
	// now would cut off the fade; the next start destroys it. Without such an event there is
	// nothing to wait for.
	if( Data && Data->AlienOverClockingLayeredLoopingStopEvent )
	{
		mAlienOverClockingLayerSFXComponent->PostAkEvent( Data->AlienOverClockingLayeredLoopingStopEvent );
	}
	else
	{
		mAlienOverClockingLayerSFXComponent->DestroyComponent();
		mAlienOverClockingLayerSFXComponent = nullptr;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The loops that content plays

void AKRBuildableFactory::TryStartIdlingLoopEffects( bool didGainPower )
{
	if( !mIdlingLoopEffectsActive )
	{
		// The flag changes now and not in the posted task, so a second call before the task runs
		// does not post again. The task carries its own copy of the argument. The three functions
		// below work the same way.
		mIdlingLoopEffectsActive = true;
		KRGameThread::Post( this, [ didGainPower ]( AKRBuildableFactory& self ) { self.StartIdlingLoopEffects( didGainPower ); } );
	}
}

void AKRBuildableFactory::TryStopIdlingLoopEffects( bool didLosePower )
{
	if( mIdlingLoopEffectsActive )
	{
		mIdlingLoopEffectsActive = false;
		KRGameThread::Post( this, [ didLosePower ]( AKRBuildableFactory& self ) { self.StopIdlingLoopEffects( didLosePower ); } );
	}
}

void AKRBuildableFactory::TryStartProductionLoopEffects( bool didStartProducing )
{
	if( !mProductionLoopEffectsActive )
	{
		mProductionLoopEffectsActive = true;
		KRGameThread::Post( this, [ didStartProducing ]( AKRBuildableFactory& self ) { self.StartProductionLoopEffects( didStartProducing ); } );
	}
}

void AKRBuildableFactory::TryStopProductionLoopEffects( bool didStopProducing )
{
	if( mProductionLoopEffectsActive )
	{
		mProductionLoopEffectsActive = false;
		KRGameThread::Post( this, [ didStopProducing ]( AKRBuildableFactory& self ) { self.StopProductionLoopEffects( didStopProducing ); } );
	}
}
