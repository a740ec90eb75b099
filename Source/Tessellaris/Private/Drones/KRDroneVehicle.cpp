/*
 * Runs a drone through a queue of actions, one at a time. On the authority, the tick advances the
 * running action, ends it once it is done and starts the next. The movement component reports back
 * through delegates: an arrival goes to the running action, while changes of flying mode and
 * braking become notices on the game thread. The actions are structs behind shared pointers, so
 * the drone itself has to report their references to the garbage collector and write them to the
 * save. After a load, PostLoadGame converts and repairs the values, and BeginPlay takes up the
 * interrupted action.
 */
#include "Drones/KRDroneVehicle.h"

#include "Buildables/KRBuildableDroneStation.h"
#include "Components/SkeletalMeshComponent.h"
#include "Drones/KRDroneStationInfo.h"
#include "Drones/KRDroneSubsystem.h"
#include "Drones/KRDroneTransport.h"
#include "Drones/KRLegacyDroneActions.h"
#include "Engine/Texture2D.h"
#include "Engine/World.h"
#include "Hologram/KRBuildableDroneHologram.h"
#include "Internationalization/StringTableRegistry.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRGameState.h"
#include "KRGameThread.h"
#include "KRLogCategories.h"
#include "Materials/MaterialInterface.h"
#include "Net/UnrealNetwork.h"
#include "Representation/KRDroneRepresentation.h"
#include "Save/KRArchiveCount.h"
#include "Save/KRCustomVersions.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDroneVehicle )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDroneTransport )

/** Older saves keep the actions as objects. */
static constexpr int32 FirstSaveVersionWithActionQueue = 39;

AKRDroneVehicle::AKRDroneVehicle()
{
	mMovementComponent = CreateDefaultSubobject<UKRDroneMovementComponent>( TEXT( "DroneMovement" ) );
	mStorageInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "StorageInventory" ) );
	mMesh->SetMobility( EComponentMobility::Movable );
	mHologramClass = AKRBuildableDroneHologram::StaticClass();

	mDefaultFuelType.ThrusterColor = FColor( 0, 128, 255 );
	mDefaultFuelType.ThrusterEndColor = FColor( 255, 200, 64 );
	mDefaultFuelType.FlightSpeed = 1000.f;
	mDefaultFuelType.TravelSpeed = 7000.f;
}

void AKRDroneVehicle::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRDroneVehicle, mMovementComponent );
	DOREPLIFETIME( AKRDroneVehicle, mCurrentDockingState );
	DOREPLIFETIME( AKRDroneVehicle, mDockedStation );
	DOREPLIFETIME( AKRDroneVehicle, mActiveFuelName );
}

// --- Life cycle ---

void AKRDroneVehicle::BeginPlay()
{
	Super::BeginPlay();
	mStorageInventory->SetDefaultSize( mInventorySize );
	mMovementComponent->OnFlyingModeChanged.AddUniqueDynamic( this, &AKRDroneVehicle::OnMovementFlyingModeChanged );
	mMovementComponent->OnBrakingStateChanged.AddUniqueDynamic( this, &AKRDroneVehicle::OnMovementBrakingStateChanged );
	mMovementComponent->OnDestinationReachedDelegate.AddUObject( this, &AKRDroneVehicle::OnMovementDestinationReached );
	SetupFuelData();
	// Clients need the delegates and the fuel data too. The registration, the map entry and the
	// resumed action belong to the authority.
	if( !HasAuthority() )
	{
		return;
	}
	if( AKRDroneSubsystem* const Drones = AKRDroneSubsystem::Get( GetWorld() ) )
	{
		Drones->RegisterDrone( this );
	}
	AddAsRepresentation();
	if( IsValid( mHomeStation ) || mRunningAction )
	{
		ResumeAfterLoad(); // A new drone has neither yet.
	}
}

void AKRDroneVehicle::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	// The actions are dropped without their End, so nothing new is set off while the drone goes
	// away.
	ClearAllActions( false );
	if( HasAuthority() )
	{
		RemoveAsRepresentation();
		if( AKRDroneSubsystem* const Drones = AKRDroneSubsystem::Get( GetWorld() ) )
		{
			Drones->UnregisterDrone( this );
		}
	}
}

void AKRDroneVehicle::Tick( float deltaTime )
{
	Super::Tick( deltaTime );
	if( mIsDismantled )
	{
		return;
	}
	if( HasAuthority() )
	{
		// Only ticks within a trip count. A simulated drone ticks less often, but its deltaTime
		// spans the whole interval, so the duration stays right.
		mCurrentTripInformation.TripDuration += mHasBegunTrip ? deltaTime : 0.f;
		TickActions( deltaTime );
	}
	if( GetIsSignificant() )
	{
		TickVFX( deltaTime );
	}
}

void AKRDroneVehicle::Dismantle_Implementation()
{
	if( mIsDismantled )
	{
		return;
	}
	Super::Dismantle_Implementation();
	if( IsValid( mDockedStation ) )
	{
		SetDockingState( EDroneDockingState::DS_UNDOCKED );
		mDockedStation->Undock( true );
	}
	// This comes last, because both of the above change the status at the home station.
	if( IsValid( mHomeStation ) )
	{
		mHomeStation->SetStationDrone( nullptr );
	}
}

// --- Actions ---

void AKRDroneVehicle::TickActions( float deltaTime )
{
	if( mRunningAction && !mRunningAction->IsDone() )
	{
		// The tick may clear or replace the running action, and this reference keeps it alive
		// until it returns. If it is still the current one, the work for this frame is over, and
		// an action that has just become done is ended on the next tick. Otherwise the loop below
		// can start the next action at once.
		const TSharedPtr<FDroneAction> Action = mRunningAction;
		Action->Tick( deltaTime );
		if( mRunningAction == Action )
		{
			return;
		}
	}
	else if( mRunningAction )
	{
		FinishRunningAction();
	}

	// Actions that are done as soon as they begin are finished right here, so a chain of them
	// passes in a single tick. The loop stops at the first one that needs time.
	while( !mRunningAction && !mActionQueue.IsEmpty() )
	{
		mRunningAction = mActionQueue[ 0 ];
		mActionQueue.RemoveAt( 0 );
		UE_LOG( LogDrones, VeryVerbose, TEXT( "Drone \"%s\" Started Action: %s" ), *GetName(), *mRunningAction->GetActionDebugName() );
		mRunningAction->Begin();
		// Begin can clear all actions, so the pointer is tested again.
		if( mRunningAction && mRunningAction->IsDone() )
		{
			FinishRunningAction();
		}
	}
}

void AKRDroneVehicle::FinishRunningAction()
{
	// The action is current no longer when it ends, so it may replace all actions without an end of its own.
	const TSharedPtr<FDroneAction> Finished = MoveTemp( mRunningAction );
	mRunningAction = nullptr;
	Finished->End();
	UE_LOG( LogDrones, VeryVerbose, TEXT( "Drone \"%s\" Finished Action: %s" ), *GetName(), *Finished->GetActionDebugName() );
}

void AKRDroneVehicle::ClearAllActions( bool keepCurrentAction )
{
	// Actions that are dropped here get no End. With keepCurrentAction the running one goes on and
	// only its successors are lost.
	mActionQueue.Empty();
	if( !keepCurrentAction )
	{
		mRunningAction = nullptr;
	}
}

void AKRDroneVehicle::SendActionEvent( EDroneActionEvent event, void* data )
{
	if( const TSharedPtr<FDroneAction> Action = mRunningAction ) // The action may replace itself, and must live until it returns.
	{
		Action->ReceiveActionEvent( event, data );
	}
}

void AKRDroneVehicle::AddReferencedObjects( UObject* inThis, FReferenceCollector& collector )
{
	AKRDroneVehicle* const Drone = CastChecked<AKRDroneVehicle>( inThis );
	// The collector cannot see through a shared pointer to a plain struct, so objects that only an
	// action refers to could be collected under it. The struct is asked of the action itself, so
	// that the properties of the derived type are visited and not just those of the base.
	const auto AddReferences = [ & ]( const TSharedPtr<FDroneAction>& action )
	{ collector.AddPropertyReferences( action->GetActionStaticStruct(), action.Get(), inThis ); };
	if( Drone->mRunningAction )
	{
		AddReferences( Drone->mRunningAction );
	}
	// The queue must hold no null, because the entries are used here and elsewhere without a test.
	for( const TSharedPtr<FDroneAction>& Action : Drone->mActionQueue )
	{
		AddReferences( Action );
	}
	Super::AddReferencedObjects( inThis, collector );
}

// --- Saving ---

/** Writes or reads the structure's name and the saved values. Reading gives null for an unknown name, whose values are skipped. */
static void SerializeDroneAction( FArchive& ar, TSharedPtr<FDroneAction>& action, AKRDroneVehicle& drone )
{
	FName StructName = action ? action->GetActionStaticStruct()->GetFName() : FName();
	ar << StructName;
	if( ar.IsError() )
	{
		return;
	}
	if( ar.IsLoading() )
	{
		action = FDroneAction::CreateByStructName( &drone, StructName );
	}
	if( action )
	{
		action->GetActionStaticStruct()->SerializeItem( ar, action.Get(), nullptr );
		return;
	}
	// The values are stored with their names and sizes. Reading them into the base struct steps
	// over the ones it does not know and leaves the archive at the start of the next action.
	FDroneAction Unknown;
	FDroneAction::StaticStruct()->SerializeItem( ar, &Unknown, nullptr );
}

void AKRDroneVehicle::Serialize( FArchive& ar )
{
	Super::Serialize( ar );
	// Other archives, such as those that copy or duplicate objects, leave the actions alone. Saves
	// below version 39 have none of the data that follows, and reading on would take foreign bytes
	// for it.
	if( !ar.IsSaveGame() || ( ar.IsLoading() && ar.CustomVer( FSaveCustomVersion::GUID ) < FirstSaveVersionWithActionQueue ) )
	{
		return;
	}

	// The order is fixed: the flag, the running action if there is one, the count, then the queue.
	// Reading and writing share it, so a change to one side needs the same change to the other and
	// a new save version.
	bool HasRunningAction = mRunningAction.IsValid();
	ar << HasRunningAction;
	if( HasRunningAction && !ar.IsError() )
	{
		SerializeDroneAction( ar, mRunningAction, *this );
	}

	constexpr int64 MinBytesPerAction = 8; // A name, and the name that ends the values.
	int32 Num = mActionQueue.Num();
	ar << Num;
	if( ar.IsSaving() )
	{
		for( TSharedPtr<FDroneAction>& Action : mActionQueue )
		{
			SerializeDroneAction( ar, Action, *this );
		}
		return;
	}
	// Num now holds the count from the save. If it fails the check, Left starts at 0 and the queue
	// stays empty.
	mActionQueue.Empty();
	for( int32 Left = CheckArchiveCount( ar, Num, MinBytesPerAction ) ? Num : 0; Left > 0 && !ar.IsError(); --Left )
	{
		TSharedPtr<FDroneAction> Action;
		SerializeDroneAction( ar, Action, *this );
		// An action of an unknown type is left out, and those after it move up.
		if( Action )
		{
			mActionQueue.Add( Action );
		}
	}
}

void AKRDroneVehicle::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );

	// Legacy actions are converted first, so the PostLoadGame calls below reach them as well as
	// those that were read directly.
	if( IsValid( mCurrentAction ) )
	{
		mRunningAction = MigrateLegacyAction( mCurrentAction );
		// Once let go, the old object can be collected and is not converted a second time.
		mCurrentAction = nullptr;
	}
	for( const UKRDroneAction* const LegacyAction : mActionsToExecute )
	{
		if( const TSharedPtr<FDroneAction> Action = MigrateLegacyAction( LegacyAction ) )
		{
			mActionQueue.Add( Action );
		}
	}
	mActionsToExecute.Empty();

	for( const TSharedPtr<FDroneAction>& Action : mActionQueue )
	{
		Action->PostLoadGame( saveVersion );
	}
	if( mRunningAction )
	{
		mRunningAction->PostLoadGame( saveVersion );
	}
	// The test for finite values is needed on its own, because NaN < 0 is false and would slip
	// through the second one.
	if( !FMath::IsFinite( mPaidLegEnergy ) || mPaidLegEnergy < 0.f )
	{
		mPaidLegEnergy = 0.f;
	}
	if( !mCurrentTripInformation.IsFinite() )
	{
		EndCurrentTrip( false );
	}
	if( !IsValid( mHomeStation ) )
	{
		UE_LOG( LogDrones, Error,
			TEXT(
				"AKRDroneVehicle::PostLoadGame_Implementation - Drone \"%s\" has no home station and will not function properly. Save may have been edited." ),
			*GetName() );
	}
}

void AKRDroneVehicle::ResumeAfterLoad()
{
	if( IsValid( mHomeStation ) )
	{
		mHomeStation->EnsureInfoCreated();
	}
	// Setting the loaded state once more lets its effects take hold, which the bare value from the
	// save does not bring about.
	SetDockingState( mCurrentDockingState.State );
	// This action had already begun before the save, so Begin must cope with being called again on
	// an action that is partly done.
	if( mRunningAction )
	{
		mRunningAction->Begin(); // The world grid, which the flight heights come from, is there only since the map has begun play.
	}
}

// Builds the struct that matches a legacy action object and hands it the old values. An invalid
// object or a class without a counterpart gives null: a queued action is then skipped, and a
// running one leaves the drone to go on with its queue.
TSharedPtr<FDroneAction> AKRDroneVehicle::MigrateLegacyAction( const UKRDroneAction* legacyAction )
{
	if( !IsValid( legacyAction ) )
	{
		return nullptr;
	}
	UE_LOG( LogDrones, Log, TEXT( "AKRDroneVehicle::MigrateLegacyAction - Migrating action of class \"%s\" to refactored system." ),
		*legacyAction->GetClass()->GetName() );
	if( const auto* const TraversePath = Cast<UKRDroneAction_TraversePath>( legacyAction ) )
	{
		return MakeShared<FDroneAction_TraversePath>( this, *TraversePath );
	}
	if( const auto* const RequestDocking = Cast<UKRDroneAction_RequestDocking>( legacyAction ) )
	{
		return MakeShared<FDroneAction_RequestDocking>( this, *RequestDocking );
	}
	if( const auto* const DockingSequence = Cast<UKRDroneAction_DockingSequence>( legacyAction ) )
	{
		return MakeShared<FDroneAction_DockingSequence>( this, *DockingSequence );
	}
	if( const auto* const TakeoffSequence = Cast<UKRDroneAction_TakeoffSequence>( legacyAction ) )
	{
		return MakeShared<FDroneAction_TakeoffSequence>( this, *TakeoffSequence );
	}
	if( const auto* const TravelStartSequence = Cast<UKRDroneAction_TravelStartSequence>( legacyAction ) )
	{
		return MakeShared<FDroneAction_TravelStartSequence>( this, *TravelStartSequence );
	}
	return nullptr;
}

// --- Movement ---

void AKRDroneVehicle::OnMovementDestinationReached()
{
	if( const TSharedPtr<FDroneAction> Action = mRunningAction )
	{
		Action->OnDestinationReached();
	}
}

void AKRDroneVehicle::OnMovementFlyingModeChanged( EDroneFlyingMode flyingMode )
{
	if( KRGameThread::CanTouchWorld() )
	{
		OnFlyingModeChanged( flyingMode );
	}
	else if( !mIsFlyingModeNoticePending.exchange( true ) )
	{
		KRGameThread::Post( this,
			[]( AKRDroneVehicle& self )
			{
				// The flag is cleared before the mode is read. The other way round, a change
				// between the two would find the flag still set, post nothing and be lost.
				self.mIsFlyingModeNoticePending = false;
				self.OnFlyingModeChanged( self.mMovementComponent->GetFlyingMode() );
			} );
	}
}

void AKRDroneVehicle::OnMovementBrakingStateChanged( bool isBraking )
{
	// Unlike the flying mode, each change carries its own value, so none are merged and each one
	// is reported.
	KRGameThread::RunOrPost( this, [ isBraking ]( AKRDroneVehicle& self ) { self.OnBrakingStateChanged( isBraking ); } );
}

void AKRDroneVehicle::PostNetReceiveLocationAndRotation()
{
	// While the drone moves, its component steers it towards what the server has sent. Between two instructions it still coasts, and must not jump either.
	mMovementComponent->PostDroneReceiveLocationAndRotation( GetReplicatedMovement().Location, GetReplicatedMovement().Rotation );
	// At rest nothing steers the drone, so the base class puts it where the server says.
	if( !mMovementComponent->IsMoving() )
	{
		Super::PostNetReceiveLocationAndRotation();
	}
}

// --- Simulation and significance ---

void AKRDroneVehicle::OnIsSimulatedChanged()
{
	constexpr float SimulatedTickInterval = 0.1f;
	mMesh->SetCollisionEnabled( mIsSimulated ? ECollisionEnabled::NoCollision : ECollisionEnabled::QueryAndPhysics );
	// An interval of 0 ticks on every frame, while a simulated drone makes do with about ten ticks
	// a second.
	SetActorTickInterval( mIsSimulated ? SimulatedTickInterval : 0.f );
	// On a client the update does not depend on mIsSimulated, so it has nothing to redo there.
	if( HasAuthority() )
	{
		OnSignificanceUpdate();
	}
}

void AKRDroneVehicle::GainedSignificance_Implementation()
{
	Super::GainedSignificance_Implementation();
	OnSignificanceUpdate();
}

void AKRDroneVehicle::LostSignificance_Implementation()
{
	Super::LostSignificance_Implementation();
	OnSignificanceUpdate();
}

void AKRDroneVehicle::OnSignificanceUpdate()
{
	// On a client significance alone decides. The authority also keeps the mesh going for a drone
	// that nobody looks at, as long as it is not simulated.
	const bool IsShown = GetIsSignificant() || ( HasAuthority() && !mIsSimulated );
	mMesh->SetRenderStatic( !IsShown );
	mMesh->SetComponentTickEnabled( IsShown );
	// Only a docked drone is placed by its station. In flight the position belongs to the movement
	// component.
	if( IsValid( mDockedStation ) && mCurrentDockingState.State != EDroneDockingState::DS_UNDOCKED )
	{
		SetActorLocation( IsShown ? mDockedStation->GetDroneDockingStartLocation() : mDockedStation->GetDroneDockingLocation() );
	}
}

// --- The map ---

bool AKRDroneVehicle::AddAsRepresentation() { return AddAsRepresentationOfClass( UKRDroneRepresentation::StaticClass() ) != nullptr; }

FText AKRDroneVehicle::GetActorRepresentationText()
{
	const AKRDroneStationInfo* const HomeInfo = IsValid( mHomeStation ) ? mHomeStation->GetInfo() : nullptr;
	FFormatNamedArguments Arguments;
	// The separator is part of the argument, so a home called "Inkwater" gives ": Inkwater", and a
	// drone without a home leaves no stray colon behind.
	Arguments.Add(
		TEXT( "StationName" ), HomeInfo ? FText::FromString( TEXT( ": " ) + IKRBuildingTagInterface::Execute_GetBuildingTag( HomeInfo ) ) : FText::GetEmpty() );
	return FText::Format( LOCTABLE( "Transportation_UI", "Drones/Drone/MapText/Name/Pattern" ), Arguments );
}
