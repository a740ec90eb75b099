/*
 * Runs a wheeled vehicle that is either a physics body or a simulation, as mIsSimulated tells,
 * beside an info actor that the server spawns for it. BeginPlay makes sure of the info before it
 * is used, and Tick then chooses between TickRealVehicle and TickSimulatedVehicle.
 * mIsServerVehicle marks the server's copy, which alone keeps the status, the autopilot and the
 * recording going. A driver enters and leaves on the server, while multicasts and replicated
 * fields bring the movement components of the other copies into line.
 */
#include "WheeledVehicles/KRWheeledVehicle.h"

#include "AIController.h"
#include "AkAudioEvent.h"
#include "Buildables/KRBuildableDockingStation.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/BoxComponent.h"
#include "Components/LightComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Components/StaticMeshComponent.h"
#include "DamageTypes/KRDamageType.h"
#include "Engine/World.h"
#include "Hologram/KRVehicleHologram.h"
#include "InputActionValue.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "Inventory/KRWorkBench.h"
#include "KRGameplayEventTags.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Particles/ParticleSystem.h"
#include "Player/KRPlayerController.h"
#include "WheeledVehicles/KRDrivingTargetList.h"
#include "WheeledVehicles/KRSplinePathMovementComponent.h"
#include "WheeledVehicles/KRTargetPointLinkedList.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"
#include "WheeledVehicles/KRWheeledVehicleMovementComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWheeledVehicle )

const FName AKRWheeledVehicle::VehicleMovementComponentName( TEXT( "MovementComp" ) );

AKRWheeledVehicle::AKRWheeledVehicle()
{
	mVehicleMovement = CreateDefaultSubobject<UKRWheeledVehicleMovementComponent>( VehicleMovementComponentName );

	mFoliageCollideBox = CreateDefaultSubobject<UBoxComponent>( TEXT( "FoliageBox" ) );
	mFoliageCollideBox->SetCollisionProfileName( TEXT( "VehiclesFoliageCollisionBox" ) );
	mFoliageCollideBox->SetupAttachment( RootComponent );

	mStorageInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "StorageInventory" ) );
	mFuelInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "FuelInventory" ) );

	mHologramClass = AKRWheeledVehicleHologram::StaticClass();
	// The engine's own movement replication stays off, and TickRealVehicle calls
	// SmoothMovementReplication instead.
	bReplicateMovement = false;
}

void AKRWheeledVehicle::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRWheeledVehicle, mIsEngineOn );
	DOREPLIFETIME( AKRWheeledVehicle, mAirDampingStrength );
	DOREPLIFETIME( AKRWheeledVehicle, mCurrentFuelAmount );
	DOREPLIFETIME( AKRWheeledVehicle, mIsLoadingVehicle );
	DOREPLIFETIME( AKRWheeledVehicle, mIsUnloadingVehicle );
	DOREPLIFETIME( AKRWheeledVehicle, mVehicleLightsOn );
	DOREPLIFETIME( AKRWheeledVehicle, mVehicleHonkOn );
	DOREPLIFETIME( AKRWheeledVehicle, mTrunkUser );
	DOREPLIFETIME( AKRWheeledVehicle, mIsTrunkOpen );
	DOREPLIFETIME( AKRWheeledVehicle, mTargetList );
	DOREPLIFETIME( AKRWheeledVehicle, mSpeedLimit );
	DOREPLIFETIME( AKRWheeledVehicle, mIsAutopilotEnabled );
	DOREPLIFETIME( AKRWheeledVehicle, mManualDockingState );
	DOREPLIFETIME( AKRWheeledVehicle, mRecordingStatus );
	// Sent once, with the first data of the actor. The server must therefore have the info before
	// the vehicle reaches a client, and a later exchange of the pointer would not arrive there.
	DOREPLIFETIME_CONDITION( AKRWheeledVehicle, mInfo, COND_InitialOnly );
}

// --- Life cycle ---

void AKRWheeledVehicle::PostInitializeComponents()
{
	Super::PostInitializeComponents();
	// Editor and preview worlds need no bench or light lists.
	if( !GetWorld()->IsGameWorld() )
	{
		return;
	}
	const TInlineComponentArray<UKRWorkBench*> Benches( this );
	// The first bench found is the one in use, and further ones only cause the warning.
	mWorkBench = Benches.IsEmpty() ? nullptr : Benches[ 0 ];
	if( Benches.Num() > 1 )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s::PostInitializeComponents found more than 1 work bench!" ), *GetName() );
	}
	for( ULightComponent* const Light : TInlineComponentArray<ULightComponent*>( this ) )
	{
		// The component's name decides its group, in upper or lower case. "Head" is tested first,
		// so a name with both words makes a headlight, and a light with neither is not switched by
		// OnVehicleLightStatusChanged.
		if( Light->GetName().Contains( TEXT( "Head" ) ) )
		{
			mVehicleHeadlights.Add( Light );
		}
		else if( Light->GetName().Contains( TEXT( "Tail" ) ) )
		{
			mVehicleTailLights.Add( Light );
		}
	}
}

void AKRWheeledVehicle::BeginPlay()
{
	check( mVehicleMovement );
	// This block precedes Super::BeginPlay and the server block below, which use the flags and
	// dereference mInfo.
	if( HasAuthority() )
	{
		constexpr float RescueCheckSpread = 60.f;
		mIsServerVehicle = mIsSimulated = true;
		// The random offset of up to a minute spreads the checks, so that vehicles which start
		// together are not due in the same frame.
		mNextRescueCheckTime = GetLocalTime() + FMath::FRandRange( 0.f, RescueCheckSpread );
		EnsureInfoCreated();
	}
	// The size has to be known before Super::BeginPlay, which starts the components.
	mStorageInventory->SetDefaultSize( mInventorySize );
	Super::BeginPlay();

	mFuelInventory->mClassFilter.BindUObject( this, &AKRWheeledVehicle::FilterFuelClasses );
	mFuelInventory->OnItemAddedDelegate.AddUniqueDynamic( this, &AKRWheeledVehicle::OnFuelAdded );
	if( mIsServerVehicle )
	{
		if( AKRVehicleSubsystem* const Vehicles = AKRVehicleSubsystem::Get( GetWorld() ) )
		{
			Vehicles->AddWheeledVehicle( mInfo );
		}
		// The autopilot cannot start yet, because the targets of the path may not be initialized.
		// Tick retries through TryStartPendingSelfDrive.
		mPendingSelfDriveStart = mIsAutopilotEnabled;
		mInfo->InitCollisionData();
		ResumeRecording();

		// A vehicle without a controller obeys only the replicated inputs, so the brakes have to be among them.
		mVehicleMovement->SetClientInputsOnDriverLeave();
	}
	// A parked vehicle must not roll away. Multicast_OnVehicleEntered releases the handbrake
	// again.
	if( !mIsDriving )
	{
		mVehicleMovement->SetHandbrakeInput( true );
	}
}

void AKRWheeledVehicle::EnsureInfoCreated()
{
	// May be called more than once: both BeginPlay and PostLoadGame rely on it, and the first call
	// wins. The spawn is deferred so that Init gives the info its vehicle before the info begins
	// play.
	if( !IsValid( mInfo ) )
	{
		mInfo = GetWorld()->SpawnActorDeferred<AKRWheeledVehicleInfo>( AKRWheeledVehicleInfo::StaticClass(), GetActorTransform(), this );
		mInfo->Init( this );
		mInfo->FinishSpawning( GetActorTransform() );
	}
}

void AKRWheeledVehicle::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );
	mIsServerVehicle = true;
	// A save without an info actor keeps its path in older fields, which are carried over once.
	// The info must exist first, as it receives the target.
	if( !mInfo )
	{
		EnsureInfoCreated();
		mInfo->SetTarget( TakePathOfOldSave() );
	}
	if( mTargetList && !mTargetList->GetVehicleType() )
	{
		mTargetList->SetVehicleType( GetClass() );
	}
	// The old fields have been carried over by now, and clearing them keeps them from being taken
	// again.
	mTargetNodeLinkedList = nullptr;
	mCurrentTarget = nullptr;
	mIsSimulated = true;
}

AKRTargetPoint* AKRWheeledVehicle::TakePathOfOldSave()
{
	// The vehicle's own target takes precedence, then that of the linked list, then that of the
	// target list. The result is null if none of them has one.
	AKRTargetPoint* Target = mCurrentTarget;
	// The old chain is converted only when there is no target list yet, so that a newer path is
	// not overwritten.
	if( mTargetNodeLinkedList && mTargetNodeLinkedList->mFirst && !mTargetList )
	{
		GetTargetList( true )->SetLoadedChain( mTargetNodeLinkedList->mFirst, mTargetNodeLinkedList->mLast );
		Target = Target ? Target : mTargetNodeLinkedList->mCurrentTarget.Get();
	}
	if( mTargetList )
	{
		Target = Target ? Target : mTargetList->mCurrentTarget.Get();
		// The info holds the target from now on, so the list gives up its own.
		mTargetList->mCurrentTarget = nullptr;
	}
	return Target;
}

void AKRWheeledVehicle::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	mFuelInventory->OnItemAddedDelegate.RemoveDynamic( this, &AKRWheeledVehicle::OnFuelAdded );
	if( AKRVehicleSubsystem* const Vehicles = mIsServerVehicle ? AKRVehicleSubsystem::Get( GetWorld() ) : nullptr )
	{
		Vehicles->RemoveWheeledVehicle( mInfo );
	}
	else if( !mIsServerVehicle && IsValid( mInfo ) )
	{
		mInfo->ShowWithoutVehicle(); // The player has gone far away.
	}
}

void AKRWheeledVehicle::Destroyed()
{
	Super::Destroyed();
	// The info outlives EndPlay on purpose and goes only with the destroyed vehicle. During the
	// teardown of a level it may be gone already, hence the validity test.
	if( mIsServerVehicle && IsValid( mInfo ) )
	{
		mInfo->Destroy();
	}
}

void AKRWheeledVehicle::Died( AActor* thisActor )
{
	if( mIsServerVehicle )
	{
		// The drops come before the base class handles the death, while inventories and bounds can
		// still be read.
		CreateInventoryItemDrops();
	}
	Super::Died( thisActor );
}

void AKRWheeledVehicle::CreateInventoryItemDrops_Implementation()
{
	float Radius = 0.f;
	// Called through the interface, so that a Blueprint may override the place. The radius comes
	// back through the last argument.
	const FVector Location = Execute_GetRefundSpawnLocationAndArea( this, GetActorLocation(), Radius );
	TArray<FInventoryStack> Cargo, Fuel;
	mStorageInventory->GetInventoryStacks( Cargo );
	mFuelInventory->GetInventoryStacks( Fuel );
	// Cargo and fuel are dropped together. Unlike the dismantle refund, nothing is filtered by
	// form here.
	Cargo.Append( Fuel );
	TArray<AKRItemPickup_Spawnable*> Drops;
	AKRItemPickup_Spawnable::CreateItemDropsInCylinder( GetWorld(), Cargo, Location, Radius, { this }, Drops );
}

// --- The frame ---

void AKRWheeledVehicle::Tick( float deltaTime )
{
	Super::Tick( deltaTime );
	// While the targets are not ready the whole frame is skipped, so that a vehicle on autopilot
	// does not start as a driverless one.
	if( mPendingSelfDriveStart && !TryStartPendingSelfDrive() )
	{
		return;
	}
	// On a client the info may arrive after the vehicle. The methods below use it and its
	// simulation movement without further tests.
	if( !mInfo || !mInfo->GetSimulationMovement() || mIsDismantled )
	{
		return;
	}
	if( mIsServerVehicle )
	{
		UpdateVehicleStatus();
		// Catches a trunk whose user is gone without a call of SetTrunkUser.
		if( !mTrunkUser && mIsTrunkOpen )
		{
			CloseVehicleTrunk();
		}
	}
	// A simulated vehicle on a client has nothing to do here, as only the server advances the
	// simulation.
	if( !mIsSimulated )
	{
		TickRealVehicle( deltaTime );
	}
	else if( mIsServerVehicle )
	{
		TickSimulatedVehicle( deltaTime );
	}
}

bool AKRWheeledVehicle::TryStartPendingSelfDrive()
{
	const AKRVehicleSubsystem* const Vehicles = AKRVehicleSubsystem::Get( GetWorld() );
	// Without a subsystem the start stays pending, but the frame goes on.
	if( !Vehicles )
	{
		return true;
	}
	if( !Vehicles->HasInitializedTargets() )
	{
		return false;
	}
	// Cleared before the start, so that it is tried only once.
	mPendingSelfDriveStart = false;
	if( mIsAutopilotEnabled ) // The start-up switches the autopilot off where the whole path is taken.
	{
		if( mTargetList )
		{
			mTargetList->AddToTouchedStations( this );
		}
		SelfDriverEnter( nullptr );
	}
	return true;
}

// Moves one frame of the physics vehicle. The autopilot's inputs come first, so that the later
// steps see them and can still overrule them.
void AKRWheeledVehicle::TickRealVehicle( float deltaTime )
{
	mVehicleMovement->HandleEngineSounds( HasFuel() );
	if( mIsServerVehicle )
	{
		if( IsFollowingPath() )
		{
			ApplyAutopilotInputs();
			UpdateSimulationPause();
		}
		UpdateManualDockingState();
	}
	MatchSimulatedSpeed();
	if( mIsServerVehicle )
	{
		TickRecording( deltaTime );
	}
	// Only the part of the velocity along the nose counts: sliding sideways gives 0 and reversing
	// a negative value. 1000 units per second are 36 km/h, and 100 become 3 instead of 3.6, since
	// the fraction is cut off. The autopilot reads its speed from this rounded value.
	mSpeedInKMH = FMath::TruncToInt( Chaos::CmSToKmH( float( GetOwnedVelocity() | GetActorForwardVector() ) ) );
	if( !mIsSelfDriving && ShouldStopVehicle() )
	{
		StopVehicle();
	}
	// The damping applies only in the air and is reset to zero on the ground, where it would
	// hinder the steering.
	mMesh->SetAngularDamping( mVehicleMovement->IsInAir() ? mAirDampingStrength : 0.f );

	if( ShouldConsumeFuel() )
	{
		// An empty tank takes the throttle away after the autopilot or the player has set it, so
		// neither can drive on without fuel.
		HasFuel() ? BurnFuel( deltaTime ) : mVehicleMovement->SetThrottleInput( 0.f );
	}
	SmoothMovementReplication( deltaTime );
	MeasureVelocities( deltaTime );
	if( mIsDriving )
	{
		TickPendingVehicleCollisions( deltaTime );
	}
}

void AKRWheeledVehicle::UpdateVehicleStatus()
{
	EVehicleStatus Status = EVehicleStatus::VS_Operational;
	// A lack of fuel outranks a deadlock, and is reported only for a vehicle that drives itself.
	if( mIsSelfDriving && !HasFuel() )
	{
		Status = EVehicleStatus::VS_OutOfFuel;
	}
	else if( mInfo->GetSimulationMovement()->GetDeadlockId() != INDEX_NONE )
	{
		Status = EVehicleStatus::VS_Deadlocked;
	}
	mInfo->SetVehicleStatus( Status );
}

// A simulated vehicle reports 0 here, whatever speed its simulation has.
float AKRWheeledVehicle::GetForwardSpeed() const { return mIsSimulated ? 0.f : mVehicleMovement->GetForwardSpeed(); }

FVector AKRWheeledVehicle::GetVelocityVector() const { return mMesh->GetComponentVelocity(); }

float AKRWheeledVehicle::GetLocalTime() const { return float( GetWorld()->GetTimeSeconds() ); }

bool AKRWheeledVehicle::IsFollowingPath() const { return mInfo && mInfo->IsFollowingPath(); }

// A vehicle without a path counts as visible.
bool AKRWheeledVehicle::GetPathVisibility() const { return !mTargetList || mTargetList->IsPathVisible(); }

FText AKRWheeledVehicle::GetDefaultMapName( TSubclassOf<AKRWheeledVehicle> vehicleClass )
{
	return vehicleClass ? vehicleClass.GetDefaultObject()->mMapText : FText::GetEmpty();
}

// --- The driver ---

bool AKRWheeledVehicle::DriverEnter( AKRCharacterPlayer* driver )
{
	// A refused driver must change nothing, so the wait, the station and the delegate are touched
	// only after the base class has agreed.
	if( !Super::DriverEnter( driver ) )
	{
		return false;
	}
	mHasAutomatedFuelConsumption = false;
	mTargetWaitTime = 0.f;
	mInfo->LeaveCurrentStation();
	FindRefuelingStation();
	// Added as unique, since a second entry would otherwise hurt the driver twice on one landing.
	// DriverLeave removes it.
	mVehicleMovement->mOnVehicleLanded.AddUniqueDynamic( this, &AKRWheeledVehicle::OnVehicleLanded );
	Multicast_OnVehicleEntered( driver );
	// The owner is a player controller only for a human driver, so the event is not raised for the
	// autopilot.
	if( AKRPlayerController* const Player = Cast<AKRPlayerController>( GetOwner() ); Player && mEnteredVehicleTag.IsValid() )
	{
		KRGameplayEventTags::Dispatch( GetWorld(), mEnteredVehicleTag, Player );
	}
	return true;
}

void AKRWheeledVehicle::Multicast_OnVehicleEntered_Implementation( AKRCharacterPlayer* driver )
{
	if( IsValid( driver ) )
	{
		driver->mIsCurrentlyTryingToEnterVehicle = false;
	}
	Input_Handbrake( FInputActionValue( false ) );
	// On the server a vehicle driven by an AI controller is locally controlled too, and must not
	// be taken for one with a player at the wheel. IsLocallyControlled is false without a
	// controller, which protects the access behind it.
	mVehicleMovement->SetHasDriver( true, IsLocallyControlled() && !Controller->IsA<AAIController>() );
}

void AKRWheeledVehicle::PawnClientRestart()
{
	Super::PawnClientRestart();

	// A player who logs in to his seat has missed the multicast. On a client, the controller may also arrive later than the driver.
	if( IsLocallyControlled() )
	{
		mVehicleMovement->SetHasDriver( true, true );

		// The vehicle does not hear of a key that its driver has released while he was out, and a key that he still holds counts only when he presses it again.
		MoveForward( 0.f, 0.f );
		MoveRight( 0.f );
	}
}

bool AKRWheeledVehicle::DriverLeave( bool keepDriving )
{
	if( HasAuthority() )
	{
		mVehicleMovement->mOnVehicleLanded.RemoveDynamic( this, &AKRWheeledVehicle::OnVehicleLanded );
	}
	const bool HasLeft = Super::DriverLeave( keepDriving );
	// If the base class refuses, the driver is still in the seat and the movement component has to
	// know it.
	mVehicleMovement->SetHasDriver( !HasLeft, false );
	StopVehicle();
	return HasLeft;
}

void AKRWheeledVehicle::Server_DriverLeave_Implementation()
{
	// The autopilot flag is read again after the driver has left, since leaving may have changed
	// it. The old target is dropped before the self-driver takes over, so that it does not resume
	// from there.
	if( DriverLeave( mIsAutopilotEnabled ) && mIsAutopilotEnabled )
	{
		mInfo->SetTarget( nullptr );
		SelfDriverEnter( nullptr );
	}
}

void AKRWheeledVehicle::LeavesVehicle()
{
	mVehicleMovement->SetClientInputsOnDriverLeave();
	StopVehicle();
	mIsLeavingVehicle = true;
}

void AKRWheeledVehicle::OnDrivingStatusChanged()
{
	Super::OnDrivingStatusChanged();

	// No call tells the clients that the driver has left, and their copies would never fall asleep.
	if( !mIsDriving )
	{
		mVehicleMovement->SetHasDriver( false, false );
	}
}

void AKRWheeledVehicle::PossessedBy( AController* newController )
{
	Super::PossessedBy( newController );
	// Only a player counts as possession for the info; an AI controller passes false.
	SetIsPossessed( newController->IsPlayerController() );
}

void AKRWheeledVehicle::UnPossessed()
{
	Super::UnPossessed();
	SetIsPossessed( false );

	// The last inputs of a player who has lost his connection must not drive the vehicle on.
	mVehicleMovement->SetClientInputsOnDriverLeave();

	// A player who leaves while he honks can no longer report that he has released the key.
	if( mVehicleHonkOn )
	{
		Server_SetHonkStatus_Implementation( false );
	}
}

void AKRWheeledVehicle::SetIsPossessed( bool isPossessed )
{
	if( mIsServerVehicle && IsValid( mInfo ) )
	{
		mInfo->SetIsPossessed( isPossessed );
	}
}

void AKRWheeledVehicle::UpdatePlayerStatus()
{
	Super::UpdatePlayerStatus();
	if( IsValid( mInfo ) )
	{
		mInfo->UpdateRepresentation_Local();
	}
}

void AKRWheeledVehicle::OnVehicleLanded()
{
	if( IsValid( mDriver ) )
	{
		// The driver is seated and does not fall by himself, so the vertical speed of the
		// vehicle's body is judged in his place.
		static_cast<AKRCharacterBase*>( mDriver.Get() )->CheckFallDamage( float( mMesh->GetPhysicsLinearVelocity().Z ) );
	}
}

void AKRWheeledVehicle::SubmergedInWaterUpdated( bool isSubmerged )
{
	Super::SubmergedInWaterUpdated( isSubmerged );
	// A simulated vehicle has no running physics state to reset.
	if( isSubmerged && !mIsSimulated )
	{
		mVehicleMovement->ResetVehicleState();
	}
}

// --- Lights, horn, trunk and sounds ---

void AKRWheeledVehicle::Server_SetVehicleLightsOn_Implementation( bool active )
{
	mVehicleLightsOn = active;
	// Rep notifies in C++ do not run on the server, so it has to apply the change itself. The horn
	// and the trunk do the same.
	OnVehicleLightStatusChanged();
}

void AKRWheeledVehicle::OnVehicleLightStatusChanged_Implementation()
{
	for( const TArray<TObjectPtr<ULightComponent>>* const Lights : { &mVehicleHeadlights, &mVehicleTailLights } )
	{
		for( ULightComponent* const Light : *Lights )
		{
			Light->SetVisibility( mVehicleLightsOn, true );
		}
	}
}

void AKRWheeledVehicle::Server_SetHonkStatus_Implementation( bool active )
{
	mVehicleHonkOn = active;
	OnHonkStatusChanged();
}

void AKRWheeledVehicle::OnHonkStatusChanged_Implementation() {}

void AKRWheeledVehicle::OnOpenRecorderMenu_Implementation() {}

UStaticMeshComponent* AKRWheeledVehicle::FindAttachedStaticMesh_Implementation() { return nullptr; }

void AKRWheeledVehicle::SetTrunkUser( AKRCharacterPlayer* user )
{
	mTrunkUser = user;
	// Both fields change together, so that the open state can be checked against the user in Tick.
	mIsTrunkOpen = user != nullptr;
	OnRepTrunkUser();
}

void AKRWheeledVehicle::OnRepTrunkUser() { IsValid( mTrunkUser ) ? OpenVehicleTrunk( mTrunkUser ) : CloseVehicleTrunk(); }

void AKRWheeledVehicle::UpdateUseState_Implementation(
	AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState )
{
	// While someone else uses the trunk, the box gives no use state at all. This returns before
	// the base class can draw its usable outline. The present user passes the test and keeps his
	// access.
	if( componentHit && componentHit == mOptionalWorkBenchBox.Get() && IsValid( mTrunkUser ) && mTrunkUser != byCharacter )
	{
		out_useState.SetUseState( nullptr );
		return;
	}
	Super::UpdateUseState_Implementation( byCharacter, atLocation, componentHit, out_useState );
}

void AKRWheeledVehicle::OnCustomizationDataApplied( const FFactoryCustomizationData& data )
{
	if( IsValid( mInfo ) )
	{
		mInfo->UpdateCustomizationData( this );
	}
}

void AKRWheeledVehicle::OnRep_Info()
{
	OnIsSimulatedChanged();
	if( IsValid( mInfo ) )
	{
		mInfo->UpdateCustomizationData( this ); // The vehicle may have got its colours before.
	}
}

void AKRWheeledVehicle::GainedSignificance_Implementation()
{
	Super::GainedSignificance_Implementation();
	mVehicleMovement->UpdateSignificance( true );
}

void AKRWheeledVehicle::LostSignificance_Implementation()
{
	Super::LostSignificance_Implementation();
	mVehicleMovement->UpdateSignificance( false );
}

void AKRWheeledVehicle::OnRep_EngineAudioChanged( bool wasEngineOn )
{
	// The notify gets the previous value, and without a real change no start or stop sound may
	// play.
	if( mIsEngineOn != wasEngineOn )
	{
		mIsEngineOn ? mVehicleMovement->PlayStartupEngineAudio() : mVehicleMovement->PlayShutDownEngineAudio( !HasFuel() );
	}
}
