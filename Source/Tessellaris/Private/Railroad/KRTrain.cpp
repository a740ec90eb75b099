/*
 * Runs the life of a train actor: its registration, status, name and the sounds that depend on how
 * significant it is. The server registers the train with the scheduler and the map representation,
 * works out the status and packs the simulation data, and clients receive the results as
 * replicated properties. BeginPlay and EndPlay mirror each other, so whatever is registered in one
 * has to be released in the other. The significance manager decides when the sound component is
 * registered and ticking.
 */
#include "Railroad/KRTrain.h"

#include "Components/SceneComponent.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRRailroadTimeTable.h"
#include "Railroad/KRTrainReplicationActor.h"
#include "Railroad/KRTrainScheduler.h"
#include "Railroad/KRTrainSoundComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRTrain )

AKRTrain::AKRTrain()
	: mTrainName( NSLOCTEXT( "Trains", "DefaultName", "Train" ) )
{
	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.TickInterval = 0.2f;
	bReplicates = true;
	bAlwaysRelevant = true;
	bNetLoadOnClient = false;
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "Root" ) );
}

void AKRTrain::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRTrain, mClientTrainData );
	DOREPLIFETIME( AKRTrain, mTrainName );
	DOREPLIFETIME( AKRTrain, mTrackGraphID );
	DOREPLIFETIME( AKRTrain, mMultipleUnitMaster );
	DOREPLIFETIME( AKRTrain, TimeTable );
	DOREPLIFETIME( AKRTrain, mTrainStatus );
	DOREPLIFETIME( AKRTrain, mIsSelfDrivingEnabled );
	DOREPLIFETIME( AKRTrain, mSelfDrivingError );
	DOREPLIFETIME( AKRTrain, mDockingState );
	DOREPLIFETIME( AKRTrain, mDockedAtStation );
	DOREPLIFETIME( AKRTrain, mIsDerailed );
	DOREPLIFETIME( AKRTrain, mTrainReplicationActor );
}

void AKRTrain::BeginPlay()
{
	Super::BeginPlay();
	if( mSoundComponentClass )
	{
		// The component is created and attached but not registered, so it stays silent until
		// GainedSignificance_Implementation registers it. It has to exist before the train joins
		// the significance manager, which may then report a gain.
		mSoundComponent = NewObject<UKRTrainSoundComponent>( this, mSoundComponentClass, TEXT( "TrainSoundComponent" ) );
		mSoundComponent->SetupAttachment( RootComponent );
	}
	UKRBlueprintFunctionLibrary::AddTrainToSignificanceManager( this, this );

	if( HasAuthority() )
	{
		AddAsRepresentation();
		// This also refreshes the representation, which is why it follows AddAsRepresentation.
		UpdateTrainStatus();
		AKRRailroadSubsystem* const Railroad = AKRRailroadSubsystem::Get( GetWorld() );
		if( Railroad && Railroad->HasAuthority() )
		{
			check( Railroad->GetTrainScheduler() );
			Railroad->GetTrainScheduler()->AddTrain( this );
		}
	}
}

void AKRTrain::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	UKRBlueprintFunctionLibrary::RemoveTrainFromSignificanceManager( this, this );
	if( HasAuthority() )
	{
		RemoveAsRepresentation();
		AKRRailroadSubsystem* const Railroad = AKRRailroadSubsystem::Get( GetWorld() );
		// The subsystem or the scheduler may already be gone when the world is torn down, so both
		// are allowed to be null.
		if( AKRTrainScheduler* const Scheduler = Railroad ? Railroad->GetTrainScheduler() : nullptr )
		{
			Scheduler->RemoveTrain( this );
		}
		if( mTrainReplicationActor )
		{
			mTrainReplicationActor->Destroy();
			mTrainReplicationActor = nullptr;
		}
	}
	Super::EndPlay( endPlayReason );
}

void AKRTrain::Destroyed()
{
	// The time table goes only when the train itself is destroyed, not at any other end of play
	// such as closing the level. The base call comes last because it triggers EndPlay.
	if( HasAuthority() && TimeTable )
	{
		TimeTable->Destroy();
		TimeTable = nullptr;
	}
	Super::Destroyed();
}

void AKRTrain::Tick( float deltaTime )
{
	Super::Tick( deltaTime );
	mSignificanceLocation = mSimulationData.Center;
	mSignificanceRadius = mSimulationData.HalfLength;
	if( mTrainReplicationActor )
	{
		mTrainReplicationActor->SetActorLocation( mSimulationData.Center );
	}
	if( HasAuthority() )
	{
		mClientTrainData.Pack( FMath::Abs( mSimulationData.Velocity ), FMath::Abs( mSimulationData.TractiveForce ) / mConsistData.MaxTractiveEffort,
			mSimulationData.AirBrakingForce / mConsistData.MaxAirBrakingEffort, mSimulationData.DynamicBrakingForce / mConsistData.MaxDynamicBrakingEffort );
	}
	if( mIsDerailed )
	{
		// This is repeated at each tick rather than done once at the accident. A vehicle that
		// already has its hologram returns early from ShowDerailHologram.
		ShowDerailHolograms();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Name and status

void AKRTrain::SetTrainName( const FText& name )
{
	if( !HasAuthority() )
	{
		UE_LOG( LogRailroad, Warning, TEXT( "%s::SetTrainName, must be called on server." ), *GetName() );
		return;
	}
	mTrainName = name;
	UpdateRepresentation();
}

bool AKRTrain::IsPlayerDriven() const { return mMultipleUnitMaster && mMultipleUnitMaster->HasActiveDriver(); }

void AKRTrain::UpdateTrainStatus()
{
	ETrainStatus Status = ETrainStatus::TS_Parked;
	// The order sets the precedence: a derailment hides self-driving, and self-driving hides a
	// player at the controls. A collision that is still pending already counts as derailed.
	if( mIsDerailed || mHasPendingCollision )
	{
		Status = ETrainStatus::TS_Derailed;
	}
	else if( mIsSelfDrivingEnabled )
	{
		Status = ETrainStatus::TS_SelfDriving;
	}
	else if( IsPlayerDriven() )
	{
		Status = ETrainStatus::TS_ManualDriving;
	}
	mTrainStatus = Status;
	// Listeners are told even if the status is the same as before, so they must cope with repeats.
	mOnTrainStatusChanged.Broadcast( Status );
	UpdateRepresentation();
}

void AKRTrain::OnRep_IsSelfDrivingEnabled()
{
	// Only the machine whose player sits in the master locomotive hands over control; the others
	// just pass on the change.
	if( !mIsSelfDrivingEnabled && mMultipleUnitMaster && mMultipleUnitMaster->IsLocallyControlled() )
	{
		mMultipleUnitMaster->GiveHumanDriverControl();
	}
	mOnSelfDrivingChanged.Broadcast( mIsSelfDrivingEnabled );
}

void AKRTrain::OnRep_SelfDrivingError()
{
	mOnSelfDrivingErrorChanged.Broadcast( mSelfDrivingError );
	// The error does not change the status itself, so listeners of the status are notified here to
	// pick up the new error.
	if( mTrainStatus == ETrainStatus::TS_SelfDriving )
	{
		mOnTrainStatusChanged.Broadcast( mTrainStatus );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Significance

void AKRTrain::GainedSignificance_Native()
{
	// The flag makes repeated reports harmless. It is set in the _Implementation, so a Blueprint
	// override that does not call its parent leaves it unchanged.
	if( !mIsSignificant )
	{
		Execute_GainedSignificance( this );
	}
}

void AKRTrain::LostSignificance_Native()
{
	if( mIsSignificant )
	{
		Execute_LostSignificance( this );
	}
}

void AKRTrain::GainedSignificance_Implementation()
{
	mIsSignificant = true;
	if( mSoundComponent )
	{
		// A component has to be registered before it can tick or play.
		// LostSignificance_Implementation goes the opposite way and stops the sounds before it
		// unregisters.
		mSoundComponent->RegisterComponent();
		mSoundComponent->SetComponentTickEnabled( true );
		mSoundComponent->Activate();
		mSoundComponent->RestartSounds();
	}
}

void AKRTrain::LostSignificance_Implementation()
{
	mIsSignificant = false;
	if( mSoundComponent )
	{
		mSoundComponent->SetComponentTickEnabled( false );
		mSoundComponent->StopAllSounds();
		mSoundComponent->Deactivate();
		mSoundComponent->UnregisterComponent();
	}
}
