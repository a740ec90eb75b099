/*
 * Turns the state of the wheels and the engine into particles, tire tracks and Wwise sounds.
 * UpdateSignificance builds the audio components or removes them together with the wheel
 * particles. UpdateTireEffects stores the surface under most wheels in mPrimarySurfaceMaterial,
 * and UpdateTireAudio reads it to choose the tire sound, so the audio follows the last effects
 * update. Particle slots, track positions and wheel setups share one wheel index, while the single
 * tire sound sits under key 0 of its maps. The engine flag belongs to the vehicle, and a client in
 * control passes its changes on to the server.
 */
#include "WheeledVehicles/KRWheeledVehicleMovementComponent.h"

#include "AkComponent.h"
#include "Components/MeshComponent.h"
#include "Kismet/GameplayStatics.h"
#include "Particles/ParticleSystem.h"
#include "Particles/ParticleSystemComponent.h"
#include "WheeledVehicles/KRWheeledVehicle.h"

void UKRWheeledVehicleMovementComponent::UpdateSignificance( bool isSignificant )
{
	// Stored first, because DeleteSoundComponents reads the flag to decide whether the engine
	// component is kept or destroyed.
	mIsSignificant = isSignificant;
	if( isSignificant )
	{
		ReCreateSoundComponents();
	}
	else
	{
		DestroyWheelParticles();
		DeleteSoundComponents();
	}
}

// --- Wheel extremes ---

float UKRWheeledVehicleMovementComponent::GetLargestSkidMagnitude() const
{
	float Largest = 0.f;
	for( int32 Index = 0; PVehicleOutput && Index < PVehicleOutput->Wheels.Num(); ++Index )
	{
		// The sign is dropped, so -300 and 200 give 300. Without a vehicle output the loop does
		// not run and the result is 0.
		Largest = FMath::Max( Largest, FMath::Abs( PVehicleOutput->Wheels[ Index ].SkidMagnitude ) );
	}
	return Largest;
}

float UKRWheeledVehicleMovementComponent::GetLargestSlipMagnitude() const
{
	float Largest = 0.f;
	for( int32 Index = 0; PVehicleOutput && Index < PVehicleOutput->Wheels.Num(); ++Index )
	{
		Largest = FMath::Max( Largest, PVehicleOutput->Wheels[ Index ].SlipMagnitude );
	}
	return Largest;
}

float UKRWheeledVehicleMovementComponent::GetLargestTireLoadValue() const
{
	float Largest = 0.f;
	for( const UChaosVehicleWheel* const Wheel : Wheels )
	{
		Largest = FMath::Max( Largest, Wheel->GetTireLoad() );
	}
	return Largest;
}

// --- Particles and tracks ---

UParticleSystem* UKRWheeledVehicleMovementComponent::GetSurfaceParticleSystem( UPhysicalMaterial* physMat ) const
{
	// A null material matches no pair, so a wheel without a surface gets no template.
	const FSurfaceParticlePair* const Pair = mVehicleParticleMap.FindByPredicate(
		[ physMat ]( const FSurfaceParticlePair& pair ) { return physMat && pair.Surface == physMat->SurfaceType; } );
	return Pair ? Pair->EmitterTemplate.Get() : nullptr;
}

// Counts for each wheel how many wheels share its material. A wheel without a valid material
// counts 0, so the result stays null when none has one.
void UKRWheeledVehicleMovementComponent::UpdatePrimarySurface()
{
	mPrimarySurfaceMaterial = nullptr;
	int32 MostWheels = 0;
	for( const FWheelStatus& Wheel : WheelStatus )
	{
		int32 NumWheels = 0;
		for( const FWheelStatus& Other : WheelStatus )
		{
			NumWheels += Wheel.PhysMaterial.IsValid() && Other.PhysMaterial == Wheel.PhysMaterial;
		}
		// Only a higher count wins, so a tie goes to the earlier wheel: with grass, rock, rock,
		// grass both reach 2 and grass stays.
		if( NumWheels > MostWheels )
		{
			MostWheels = NumWheels;
			mPrimarySurfaceMaterial = Wheel.PhysMaterial.Get();
		}
	}
}

void UKRWheeledVehicleMovementComponent::UpdateTireEffects()
{
	constexpr float FullStrengthKmH = 70.f;
	UpdatePrimarySurface();
	const float KmH = Chaos::CmSToKmH( GetForwardSpeed() );
	for( int32 Index = 0; Index < WheelStatus.Num(); ++Index )
	{
		UParticleSystemComponent* const Particle = mActiveParticleAndTemplate[ Index ].Particle;
		if( mIsSignificant && FMath::Abs( KmH ) >= 1.f && WheelStatus[ Index ].bInContact )
		{
			// 35 km/h gives a strength of 35 / 70 = 0.5, and from 70 km/h on it stays 1.
			UpdateWheelParticles( Index, FMath::Clamp( KmH / FullStrengthKmH, 0.f, 1.f ) );
			UpdateTireTrack( Index );
		}
		else if( Particle && Particle->IsActive() )
		{
			// Deactivated, not destroyed, so that the wheel can use the same emitter again when it
			// rolls on.
			Particle->Deactivate();
		}
	}
}

void UKRWheeledVehicleMovementComponent::UpdateWheelParticles( int32 wheelIndex, float strength )
{
	UParticleSystem* const Template = GetSurfaceParticleSystem( WheelStatus[ wheelIndex ].PhysMaterial.Get() );
	if( !IsValid( Template ) )
	{
		return;
	}
	FParticleTemplatePair& Slot = mActiveParticleAndTemplate[ wheelIndex ];
	if( !Slot.Particle )
	{
		// The last argument turns off auto-destroy, since the slot keeps the component for reuse
		// after it has finished.
		Slot.Particle = UGameplayStatics::SpawnEmitterAttached( Template, UpdatedComponent, WheelSetups[ wheelIndex ].BoneName, FVector::ZeroVector,
			FRotator::ZeroRotator, FVector::OneVector, EAttachLocation::KeepRelativeOffset, false );
	}
	else if( Slot.Template != Template )
	{
		Slot.Particle->SetTemplate( Template );
	}
	Slot.Template = Template;
	if( Slot.Particle )
	{
		Slot.Particle->SetActive( true );
		Slot.Particle->SetFloatParameter( TEXT( "SpeedBurst" ), strength );
		Slot.Particle->SetFloatParameter( TEXT( "SpeedRate" ), strength );
	}
}

void UKRWheeledVehicleMovementComponent::DestroyWheelParticles()
{
	for( FParticleTemplatePair& Slot : mActiveParticleAndTemplate )
	{
		if( IsValid( Slot.Particle ) )
		{
			Slot.Particle->Deactivate();
			Slot.Particle->DestroyComponent();
		}
		// An empty slot makes UpdateWheelParticles spawn a new emitter next time.
		Slot = FParticleTemplatePair();
	}
}

// Adds a decal only once the wheel is farther than mDistanceBetweenDecals from its last stored
// point: with a spacing of 50, a move of 50 adds nothing and 51 does.
void UKRWheeledVehicleMovementComponent::UpdateTireTrack( int32 wheelIndex )
{
	const FWheelStatus& Wheel = WheelStatus[ wheelIndex ];
	if( FVector::Dist( Wheel.ContactPoint, mLastDecalLocations[ wheelIndex ] ) <= mDistanceBetweenDecals )
	{
		return;
	}
	mLastDecalLocations[ wheelIndex ] = Wheel.ContactPoint;

	const FTireTrackDecalDetails* const Override = mTireTrackDecals.FindByPredicate(
		[ &Wheel ]( const FTireTrackDecalDetails& entry ) { return entry.SurfacePhysicsMaterial == Wheel.PhysMaterial.Get() && entry.DecalMaterialOverride; } );
	if( UMaterialInterface* const Material = Override ? Override->DecalMaterialOverride : mDefaultTireTrackDecal )
	{
		// A pitch of -90 points the decal at the ground. Roll then turns it about the vertical
		// axis, so the vehicle's yaw goes in as roll.
		const FRotator Rotation( -90.0, 0.0, GetOwner()->GetActorRotation().Yaw );
		UGameplayStatics::SpawnDecalAtLocation( this, Material, mDecalSize, Wheel.ContactPoint, Rotation, mDecalsLifespan );
	}
}

// --- The sound of the tires ---

const FWheelSoundSurfacePair* UKRWheeledVehicleMovementComponent::FindSoundPair( EPhysicalSurface surface ) const
{
	return mVehicleSoundMap.FindByPredicate( [ surface ]( const FWheelSoundSurfacePair& pair ) { return pair.Surfaces.Contains( surface ); } );
}

void UKRWheeledVehicleMovementComponent::UpdateTireAudio()
{
	UAkComponent* const Tires = mVehicleWheelAudioComponents.FindRef( 0 );
	if( !Tires )
	{
		return;
	}
	const auto ToParameter = [ this ]( float speed )
	{
		const float KmH = Chaos::CmSToKmH( FMath::Abs( speed ) );
		// With a maximum of 80, 40 km/h gives 50 and 120 km/h gives 100. A maximum near zero
		// cannot be divided by, so the share is then just 0 or 1.
		const float Share = FMath::IsNearlyZero( mTireSoundMaxAtSpeed ) ? float( KmH >= mTireSoundMaxAtSpeed ) : KmH / mTireSoundMaxAtSpeed;
		return IsInAir() ? 0.f : FMath::Clamp( Share, 0.f, 1.f ) * 100.f;
	};
	Tires->SetRTPCValue( mSpeedRTPCName, ToParameter( GetForwardSpeed() ) );
	Tires->SetRTPCValue( mSkidRTPCName, ToParameter( GetLargestSkidMagnitude() ) );
	UpdateAudioPositions( *Tires );
	if( !mPrimarySurfaceMaterial )
	{
		// With no known surface the current event stays, so landing on the same ground does not
		// restart the sound.
		return;
	}

	const FWheelSoundSurfacePair* Pair = FindSoundPair( mPrimarySurfaceMaterial->SurfaceType );
	if( !Pair )
	{
		Pair = mVehicleSoundMap.FindByPredicate( []( const FWheelSoundSurfacePair& pair ) { return !pair.Surfaces.Contains( SurfaceType_Default ); } );
	}
	if( Pair && Pair->PlayEvent != Tires->AkAudioEvent )
	{
		FWheelSoundSurfacePair& Active = mActiveWheelSoundPairs.FindOrAdd( 0 );
		Tires->AkAudioEvent = Pair->PlayEvent;
		// The old stop event goes out before the new play event. Active still holds that stop
		// event, so it is overwritten only afterwards.
		for( UAkAudioEvent* const Sound : { Active.StopEvent.Get(), Pair->PlayEvent.Get() } )
		{
			if( Sound )
			{
				Tires->PostAkEvent( Sound );
			}
		}
		Active = *Pair;
	}
}

void UKRWheeledVehicleMovementComponent::UpdateAudioPositions( UAkComponent& audioComponent ) const
{
	if( const UMeshComponent* const Mesh = GetMesh() )
	{
		TArray<FVector> Positions;
		for( const FChaosWheelSetup& Wheel : WheelSetups )
		{
			Positions.Add( Mesh->GetSocketLocation( Wheel.BoneName ) );
		}
		audioComponent.SetMultiplePositions( Positions, AkMultiPositionType::MultiDirections );
	}
}

// --- The audio components ---

UAkComponent* UKRWheeledVehicleMovementComponent::CreateAudioComponent( FName socket ) const
{
	UAkComponent* const Audio = NewObject<UAkComponent>( GetOwner() );
	// SetupAttachment is meant for components that are not registered yet, so it comes before
	// RegisterComponent.
	Audio->SetupAttachment( UpdatedComponent, socket );
	Audio->RegisterComponent();
	return Audio;
}

void UKRWheeledVehicleMovementComponent::ReCreateSoundComponents()
{
	DeleteSoundComponents();
	const AKRWheeledVehicle* const Vehicle = GetLiveVehicle();
	if( !UpdatedPrimitive )
	{
		// A simulated vehicle has no mesh to move. Its first real frame builds the sounds.
		if( !Vehicle || !Vehicle->IsSimulated() )
		{
			UE_LOG( LogVehicle, Error, TEXT( "Vehicle %s doesn't have a mesh when trying to create sound components. Aborting creation. " ), *GetName() );
		}
		return;
	}

	const FWheelSoundSurfacePair* const DefaultPair = FindSoundPair( SurfaceType_Default );
	UAkComponent* const Tires = CreateAudioComponent( NAME_None );
	// The override is in the component's local space and must be transformed, while
	// GetCenterOfMass already returns a world position.
	Tires->SetWorldLocation( bEnableCenterOfMassOverride ? UpdatedPrimitive->GetComponentTransform().TransformPosition( CenterOfMassOverride )
														 : UpdatedPrimitive->GetCenterOfMass() );
	// Remembering the pair as active gives UpdateTireAudio the stop event it posts when the
	// surface changes.
	Tires->AkAudioEvent = mActiveWheelSoundPairs.Add( 0, DefaultPair ? *DefaultPair : FWheelSoundSurfacePair() ).PlayEvent;
	Tires->SetAttenuationScalingFactor( mTires3PAttenuationScalingFactor );
	UpdateAudioPositions( *Tires );
	Tires->PostAssociatedAkEvent();
	mVehicleWheelAudioComponents.Add( 0, Tires );

	if( mEngineAudioComponent )
	{
		mEngineAudioComponent->AttachToComponent( UpdatedComponent, FAttachmentTransformRules::SnapToTargetNotIncludingScale, mEngineAudioSocket );
	}
	else
	{
		mEngineAudioComponent = CreateAudioComponent( mEngineAudioSocket );
	}
	// A running engine gets its sound back. A client in control also calls the server, which
	// ignores it while its own engine flag is on.
	if( Vehicle && Vehicle->mIsEngineOn )
	{
		PlayStartupEngineAudio();
	}
}

// The tire sound is destroyed in either case. The engine component is stopped but survives while
// the vehicle is significant, and ReCreateSoundComponents attaches it again.
void UKRWheeledVehicleMovementComponent::DeleteSoundComponents()
{
	for( const auto& Entry : mVehicleWheelAudioComponents )
	{
		if( IsValid( Entry.Value ) )
		{
			Entry.Value->Stop();
			Entry.Value->DestroyComponent();
		}
	}
	mVehicleWheelAudioComponents.Empty();

	if( !mEngineAudioComponent )
	{
		return;
	}
	mEngineAudioComponent->Stop();
	if( mIsSignificant )
	{
		mEngineAudioComponent->AkAudioEvent = mEngineAudioStopEvent;
	}
	else
	{
		mEngineAudioComponent->DestroyComponent();
		mEngineAudioComponent = nullptr;
	}
}

// --- The sound of the engine ---

void UKRWheeledVehicleMovementComponent::PostEngineSound( UAkAudioEvent* sound ) const
{
	if( mEngineAudioComponent && sound )
	{
		mEngineAudioComponent->PostAkEvent( sound );
	}
}

void UKRWheeledVehicleMovementComponent::UpdateEngineAudioParameters() const
{
	if( mEngineAudioComponent && mEngineAudioComponent->HasActiveEvents() )
	{
		const Chaos::FSimpleEngineSim& Engine = VehicleSimulationPT->PVehicle->GetEngine();
		mEngineAudioComponent->SetRTPCValue( mEngineRpmRTPC, Engine.GetEngineRPM() );
		mEngineAudioComponent->SetRTPCValue( mEngineLoadRTPC, Engine.GetThrottle() );
	}
}

// Only the server decides here. The engine stops in water or without a driver, and starts with a
// driver, fuel and no water. An empty tank is no reason to stop here; ShutDownEngineWithoutFuel on
// the vehicle handles that.
void UKRWheeledVehicleMovementComponent::HandleEngineSounds( bool hasFuel )
{
	const AKRWheeledVehicle* const Vehicle = GetLiveVehicle();
	if( !Vehicle || !Vehicle->HasAuthority() )
	{
		return;
	}
	const bool IsDrowned = Vehicle->IsSubmergedInWater();
	if( Vehicle->mIsEngineOn && ( IsDrowned || !Vehicle->IsPossessed() ) )
	{
		PlayShutDownEngineAudio( IsDrowned );
	}
	else if( !Vehicle->mIsEngineOn && Vehicle->IsPossessed() && hasFuel && !IsDrowned )
	{
		PlayStartupEngineAudio();
	}
}

// The server has authority, so when the RPC runs this method there, it sends no further call.
void UKRWheeledVehicleMovementComponent::PlayStartupEngineAudio()
{
	if( AKRWheeledVehicle* const Vehicle = GetLiveVehicle() )
	{
		PostEngineSound( mEngineAudioPlayEvent );
		Vehicle->mIsEngineOn = true;
		if( !Vehicle->HasAuthority() && Vehicle->IsLocallyControlled() )
		{
			Server_PlayStartupEngineAudio();
		}
	}
}

// The sound is posted even without a live vehicle, but the flag and the server call need one.
void UKRWheeledVehicleMovementComponent::PlayShutDownEngineAudio( bool isOutOfFuel )
{
	PostEngineSound( isOutOfFuel ? mEngineShutdownSoundEvent : mEngineAudioStopEvent );
	if( AKRWheeledVehicle* const Vehicle = GetLiveVehicle() )
	{
		Vehicle->mIsEngineOn = false;
		if( !Vehicle->HasAuthority() && Vehicle->IsLocallyControlled() )
		{
			Server_PlayShutDownEngineAudio( isOutOfFuel );
		}
	}
}

void UKRWheeledVehicleMovementComponent::Server_PlayStartupEngineAudio_Implementation()
{
	if( const AKRWheeledVehicle* const Vehicle = GetLiveVehicle(); Vehicle && !Vehicle->mIsEngineOn )
	{
		PlayStartupEngineAudio();
	}
}

void UKRWheeledVehicleMovementComponent::Server_PlayShutDownEngineAudio_Implementation( bool isOutOfFuel ) { PlayShutDownEngineAudio( isOutOfFuel ); }
