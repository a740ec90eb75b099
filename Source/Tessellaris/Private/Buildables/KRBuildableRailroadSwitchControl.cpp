/*
 * Links a lever in the world to the switch of one track connection. Using the lever moves the
 * connection to its next branch, and the connection's delegate brings the new position back into
 * mSwitchData, from which a visual state number is worked out and handed to the material with the
 * customization data. The server toggles and listens to the delegate; a client sends its use
 * through the character and receives the outcome by replication. Lever and connection refer to
 * each other, so a reassignment releases the old connection before it takes the new one.
 */
#include "Buildables/KRBuildableRailroadSwitchControl.h"

#include "Buildables/KRBuildableRailroadTrack.h"
#include "Buildables/KRVisualState.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRUseKey.h"
#include "Engine/World.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRConstants.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableRailroadSwitchControl )

/** Returns the number by which the lever's material knows the state of the switch. */
static int16 GetSwitchVisualState( const FSwitchData& data )
{
	// The same position can mean different states: position 1 gives 300 on a switch with two
	// positions but 100 on one with three. The last position gives 300 in both cases. Other
	// counts, and positions out of range, fall through to 0.
	if( data.NumPositions == 2 && data.Position < 2 )
	{
		return data.Position == 0 ? 200 : 300;
	}
	if( data.NumPositions == 3 && data.Position < 3 )
	{
		constexpr int16 States[] = { 200, 100, 300 };
		return States[ data.Position ];
	}
	return 0;
}

AKRBuildableRailroadSwitchControl::AKRBuildableRailroadSwitchControl()
{
	// An awake actor is considered for replication without a FlushNetDormancy, which nothing here
	// calls when the position changes.
	NetDormancy = DORM_Awake;

	mSwitchComponent = CreateDefaultSubobject<UKRColoredInstanceMeshProxy>( TEXT( "Switch Component" ) );
	mSwitchComponent->SetupAttachment( RootComponent );
	mSwitchComponent->SetCollisionProfileName( KRCollisionProfile::BuildingMesh );
}

void AKRBuildableRailroadSwitchControl::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableRailroadSwitchControl, mControlledConnection );
	DOREPLIFETIME( AKRBuildableRailroadSwitchControl, mSwitchData );
	DOREPLIFETIME( AKRBuildableRailroadSwitchControl, mVisualState );
}

void AKRBuildableRailroadSwitchControl::BeginPlay()
{
	UKRBlueprintFunctionLibrary::AddStaticSignificance( this, this );
	Super::BeginPlay();

	if( IsValid( mControlledConnection ) )
	{
		BindToConnection();
	}
	else if( HasAuthority() )
	{
		Destroy(); // A client may only not have received the connection yet.
		return;
	}
	// The server gets its state through BindToConnection. On a client the state may have arrived
	// before play began, when OnRep_VisualState ignores it, so it is caught up with here.
	if( !HasAuthority() )
	{
		ApplyVisualState( mVisualState );
	}
}

void AKRBuildableRailroadSwitchControl::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
	Super::EndPlay( endPlayReason );
}

// ---------------------------------------------------------------------------------------------------------------------
// The connection

void AKRBuildableRailroadSwitchControl::SetControlledConnection( UKRRailroadTrackConnectionComponent* connection )
{
	// This has to run while mControlledConnection still names the old connection, or that one
	// would keep its link to this lever.
	ReleaseConnection();
	mControlledConnection = connection;
	UpdateParentBuildable();
	// Before play begins, only the pointer and the parent are stored, and BeginPlay does the
	// binding.
	if( IsValid( connection ) && HasActorBegunPlay() )
	{
		BindToConnection();
	}
}

void AKRBuildableRailroadSwitchControl::BindToConnection()
{
	mControlledConnection->SetSwitchControl( this );
	UpdateParentBuildable();
	if( HasAuthority() )
	{
		mControlledConnection->mOnConnectionSwitchedDelegate.AddUniqueDynamic( this, &AKRBuildableRailroadSwitchControl::OnSwitchPositionChanged );
		// The delegate reports later changes only, so the current position is fed in by hand.
		OnSwitchPositionChanged( mControlledConnection->GetSwitchPosition(), mControlledConnection->GetNumConnections() );
	}
}

void AKRBuildableRailroadSwitchControl::ReleaseConnection()
{
	if( IsValid( mControlledConnection ) )
	{
		// Another lever may have taken over the connection by now, and its link must survive.
		if( mControlledConnection->GetSwitchControl() == this )
		{
			mControlledConnection->SetSwitchControl( nullptr );
		}
		mControlledConnection->mOnConnectionSwitchedDelegate.RemoveAll( this );
	}
	// The parent buildable is left as it was, so callers have to follow up with
	// UpdateParentBuildable.
	mControlledConnection = nullptr;
}

void AKRBuildableRailroadSwitchControl::UpdateParentBuildable()
{
	SetParentBuildableActor( IsValid( mControlledConnection ) ? mControlledConnection->GetOwner() : nullptr );
}

// The client's half of BindToConnection. It leaves the delegate alone, because a client receives
// the position in mSwitchData.
void AKRBuildableRailroadSwitchControl::OnRep_ControlledConnection()
{
	UpdateParentBuildable();
	if( IsValid( mControlledConnection ) )
	{
		mControlledConnection->SetSwitchControl( this );
	}
}

void AKRBuildableRailroadSwitchControl::ToggleSwitchPosition()
{
	if( !IsValid( mControlledConnection ) || !mControlledConnection->IsConnected() )
	{
		return;
	}
	// A refused use is dropped, not queued, so the lever has to be used again once the switch is
	// clear.
	if( !mControlledConnection->IsSwitchClear() )
	{
		UE_LOG( LogRailroad, Log, TEXT( "%s::ToggleSwitchPosition, position not toggled because the switch is not clear." ), *GetName() );
		return;
	}
	// The position wraps around: with three connections, position 2 becomes (2 + 1) % 3 = 0.
	// mSwitchData is not touched here but follows through OnSwitchPositionChanged.
	mControlledConnection->SetSwitchPosition( ( mControlledConnection->GetSwitchPosition() + 1 ) % mControlledConnection->GetNumConnections() );
	if( const UKRRailroadTrackConnectionComponent* const Next = mControlledConnection->GetConnectionAtSwitchPosition() )
	{
		UE_LOG( LogRailroad, Log, TEXT( "%s::ToggleSwitchPosition, new position is %i, outgoing track is '%s'" ), *GetName(),
			mControlledConnection->GetSwitchPosition(), *GetNameSafe( Next->GetTrack() ) );
	}
}

void AKRBuildableRailroadSwitchControl::OnSwitchPositionChanged( int32 newPosition, int32 numPositions )
{
	// A negative position such as -1 becomes 255 here, which GetSwitchVisualState maps to 0.
	mSwitchData.Position = static_cast<uint8>( newPosition );
	mSwitchData.NumPositions = static_cast<uint8>( numPositions );
	UpdateVisuals();
}

// ---------------------------------------------------------------------------------------------------------------------
// Using and dismantling

void AKRBuildableRailroadSwitchControl::UpdateUseState_Implementation(
	AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState )
{
	// The lever can be aimed at and used even when the switch cannot move. ToggleSwitchPosition
	// decides about that later.
	out_useState.SetUseState( UKRUseState_Valid::StaticClass() );
}

void AKRBuildableRailroadSwitchControl::OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	check( byCharacter );
	// Only the machine that controls the character goes on, so one key press cannot toggle the
	// switch on several machines.
	if( !byCharacter->IsLocallyControlled() )
	{
		return;
	}
	if( HasAuthority() )
	{
		ToggleSwitchPosition();
	}
	else
	{
		// A server RPC has to be sent through an actor that the client owns. The character is one,
		// the lever is not.
		byCharacter->Server_ToggleSwitchControl( this );
	}
}

FText AKRBuildableRailroadSwitchControl::GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const
{
	return FText::Format( LOCTABLE( "Transportation_UI", "Trains/RailroadSwitch/LookAtDescription/Toggle/Pattern" ), KRUseKey::GetName( byCharacter ) );
}

bool AKRBuildableRailroadSwitchControl::CanDismantle_Implementation() const
{
	// A lever stays as long as its connection has a choice of branches. A track that is being
	// dismantled does not ask this but calls Dismantle on its levers directly.
	const bool IsNeeded = IsValid( mControlledConnection ) && mControlledConnection->IsFacingSwitch();
	return !IsNeeded && Super::CanDismantle_Implementation();
}

bool AKRBuildableRailroadSwitchControl::ShouldBlockDismantleSample_Implementation() const { return !CanDismantle_Implementation(); }

void AKRBuildableRailroadSwitchControl::Dismantle_Implementation()
{
	Super::Dismantle_Implementation();
	// EndPlay does not release the connection, so it is done here. The connection is then free of
	// this lever however long the actor remains.
	ReleaseConnection();
	UpdateParentBuildable();
}

// ---------------------------------------------------------------------------------------------------------------------
// Visuals

void AKRBuildableRailroadSwitchControl::UpdateVisuals()
{
	const int16 State = GetSwitchVisualState( mSwitchData );
	// During the build effect the new state is not even stored. The update after the effect
	// therefore still sees a difference and applies it.
	if( mIsPlayingBuildEffect || State == mVisualState )
	{
		return;
	}
	mVisualState = State;
	// An insignificant lever still records and replicates its state. GainedSignificance shows it
	// later.
	if( mIsSignificant )
	{
		ApplyVisualState( mVisualState );
	}
}

void AKRBuildableRailroadSwitchControl::UpdateVisualsNextTick()
{
	// Both finishing callbacks may schedule an update. The second one finds the state unchanged
	// and returns.
	GetWorldTimerManager().SetTimerForNextTick( this, &AKRBuildableRailroadSwitchControl::UpdateVisuals );
}

void AKRBuildableRailroadSwitchControl::OnBuildEffectFinished()
{
	Super::OnBuildEffectFinished();
	UpdateVisualsNextTick();
}

void AKRBuildableRailroadSwitchControl::OnBuildEffectActorFinished()
{
	Super::OnBuildEffectActorFinished();
	UpdateVisualsNextTick();
}

void AKRBuildableRailroadSwitchControl::OnRep_VisualState()
{
	if( HasActorBegunPlay() )
	{
		ApplyVisualState( mVisualState );
	}
}

void AKRBuildableRailroadSwitchControl::ApplyVisualState( int16 state )
{
	// What is shown is kept apart from mVisualState, which holds the true state. It is stored even
	// if there is no customization data yet, so that the first customization to arrive includes
	// it.
	mAppliedVisualState = state;
	if( mCustomizationData.IsInitialized() )
	{
		ApplyCustomizationData_Native( mCustomizationData );
	}
}

void AKRBuildableRailroadSwitchControl::ApplyCustomizationData_Native( const FFactoryCustomizationData& customizationData )
{
	// Every customization passes through here, so a repaint keeps the state of the lever.
	Super::ApplyCustomizationData_Native(
		customizationData.IsInitialized() ? KRVisualState::AddTo( customizationData, mAppliedVisualState ) : customizationData );
}

void AKRBuildableRailroadSwitchControl::GainedSignificance_Implementation()
{
	if( !mIsSignificant )
	{
		mIsSignificant = true;
		ApplyVisualState( mVisualState );
	}
}

void AKRBuildableRailroadSwitchControl::LostSignificance_Implementation()
{
	if( mIsSignificant )
	{
		mIsSignificant = false;
		// Only the shown state goes to 0. mVisualState is kept for the return of significance.
		ApplyVisualState( 0 );
	}
}

void AKRBuildableRailroadSwitchControl::SetupForSignificance() { mCachedBounds = GetComponentsBoundingBox(); }
