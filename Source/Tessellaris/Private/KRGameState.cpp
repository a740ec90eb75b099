/*
 * Holds the state that all players of a session share and replicates it, together with the
 * references to the subsystems, from the server to the clients. Changes are made on the server,
 * and the OnRep_ functions turn them into broadcasts for local listeners. Replication calls those
 * functions on clients only, so server code calls them by hand after a change. BeginPlay separates
 * the two sides: the server announces the creative mode, while a client connects the objects that
 * were waiting for the game state.
 */
#include "KRGameState.h"

#include "CommonUserSubsystem.h"
#include "Engine/Engine.h"
#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "KRGameInstance.h"
#include "KRGameStateRemoteCallObject.h"
#include "Misc/DateTime.h"
#include "Net/UnrealNetwork.h"
#include "Online/KRSessionGameSubsystem.h"
#include "Player/KRPlayerState.h"
#include "UI/KRSessionInformationModel.h"
#include "World/KREventSubsystem.h"
#include "ZUZedivodav.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGameState )

AKRGameState::AKRGameState()
{
	bReplicates = true;
	// The colors come from the class default object of the player settings. Both lists start out
	// equal, so at first every color is available.
	mAllPlayerColors = GetDefault<UKRPlayerSettings>()->mPlayerColors;
	mAvailablePlayerColors = mAllPlayerColors;
}

AKRGameState* AKRGameState::Get( const UObject* worldContext )
{
	// ReturnNull gives null for a context without a world, and the overload for worlds turns that
	// into a null game state. Callers therefore have to test the result.
	return Get( static_cast<const UWorld*>( GEngine->GetWorldFromContextObject( worldContext, EGetWorldErrorMode::ReturnNull ) ) );
}

AKRGameState* AKRGameState::Get( const UWorld* world ) { return IsValid( world ) ? world->GetGameState<AKRGameState>() : nullptr; }

void AKRGameState::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );

	DOREPLIFETIME( AKRGameState, mStorySubsystem );
	DOREPLIFETIME( AKRGameState, mRailroadSubsystem );
	DOREPLIFETIME( AKRGameState, mCircuitSubsystem );
	DOREPLIFETIME( AKRGameState, mRecipeManager );
	DOREPLIFETIME( AKRGameState, mSchematicManager );
	DOREPLIFETIME( AKRGameState, mGamePhaseManager );
	DOREPLIFETIME( AKRGameState, mResearchManager );
	DOREPLIFETIME( AKRGameState, mTutorialIntroManager );
	DOREPLIFETIME( AKRGameState, mActorRepresentationManager );
	DOREPLIFETIME( AKRGameState, mMapManager );
	DOREPLIFETIME( AKRGameState, mChatManager );
	DOREPLIFETIME( AKRGameState, mCentralStorageSubsystem );
	DOREPLIFETIME( AKRGameState, mPipeSubsystem );
	DOREPLIFETIME( AKRGameState, mUnlockSubsystem );
	DOREPLIFETIME( AKRGameState, mResourceSinkSubsystem );
	DOREPLIFETIME( AKRGameState, mEventSubsystem );
	DOREPLIFETIME( AKRGameState, mVehicleSubsystem );
	DOREPLIFETIME( AKRGameState, mDroneSubsystem );
	DOREPLIFETIME( AKRGameState, mSignSubsystem );
	DOREPLIFETIME( AKRGameState, mCreatureSubsystem );
	DOREPLIFETIME( AKRGameState, mScannableSubsystem );
	DOREPLIFETIME( AKRGameState, mBlueprintSubsystem );
	DOREPLIFETIME( AKRGameState, mGameRulesSubsystem );
	DOREPLIFETIME( AKRGameState, mIconDatabaseSubsystem );
	DOREPLIFETIME( AKRGameState, mWorldEventSubsystem );
	DOREPLIFETIME( AKRGameState, mConveyorChainSubsystem );

	DOREPLIFETIME( AKRGameState, mProjectAssembly );
	DOREPLIFETIME( AKRGameState, mVisitedMapAreas );
	DOREPLIFETIME( AKRGameState, mPickedUpItems );
	DOREPLIFETIME( AKRGameState, mPlayDurationWhenLoaded );
	DOREPLIFETIME( AKRGameState, mReplicatedSessionName );
	DOREPLIFETIME( AKRGameState, mBuildingColorSlots_Data );
	DOREPLIFETIME( AKRGameState, mBuildableLightColorSlots );
	DOREPLIFETIME( AKRGameState, mPlayerGlobalColorPresets );
	DOREPLIFETIME( AKRGameState, mSwatchGroupDatum );
	DOREPLIFETIME( AKRGameState, mCheatNoCost );
	DOREPLIFETIME( AKRGameState, mCheatNoPower );
	DOREPLIFETIME( AKRGameState, mCheatNoFuel );
	DOREPLIFETIME( AKRGameState, mIsTradingPostBuilt );
	DOREPLIFETIME( AKRGameState, mHasInitalTradingPostLandAnimPlayed );
	DOREPLIFETIME( AKRGameState, mIsSpaceElevatorBuilt );
	// Sent only with the first update for a connection. The value is a fixed starting point, and
	// clients work out the current time from it in GetServerLocalDateTime.
	DOREPLIFETIME_CONDITION( AKRGameState, mServerLocalDateTimeTicksAtInit, COND_InitialOnly );
	DOREPLIFETIME( AKRGameState, mTetrominoLeaderBoard );
	DOREPLIFETIME_CONDITION( AKRGameState, mPublicTodoList, COND_InitialOnly );
	DOREPLIFETIME( AKRGameState, mIsCreativeModeEnabled );
}

void AKRGameState::BeginPlay()
{
	Super::BeginPlay();

	if( !HasAuthority() )
	{
		CheckClientSubsystemsValid();
	}
	SubmitNumPlayersTelemetry();
	SubmitCheatTelemetry();
	if( HasAuthority() )
	{
		// No replication notify fires on the server, so the call is made by hand. It sets the
		// achievements to match the current mode even if that mode was not changed during this
		// run.
		OnRep_CreativeModeEnabled();
		return;
	}

	// Reached only on clients, because the server has returned above.
	if( AKRLightweightBuildableSubsystem* const LightweightBuildables = AKRLightweightBuildableSubsystem::Get( GetWorld() ) )
	{
		LightweightBuildables->NotifyGamestateReceived();
	}
	const UGameInstance* const GameInstance = GetGameInstance();
	// Each step can be missing, so the chain is tested piece by piece before the model receives
	// the first local controller and this game state.
	const UKRSessionGameSubsystem* const Session = GameInstance ? GameInstance->GetSubsystem<UKRSessionGameSubsystem>() : nullptr;
	if( Session && IsValid( Session->GetSessionInformationModel() ) )
	{
		Session->GetSessionInformationModel()->InitializeState( GetWorld()->GetFirstPlayerController(), this );
	}
}

void AKRGameState::SubmitNumPlayersTelemetry() const
{
	if( UZUZedivodav* const Telemetry = UKRGameInstance::GetTelemetryInstanceFromWorld( GetWorld() ) )
	{
		Telemetry->SetStateInteger( TEXT( "num_players" ), PlayerArray.Num() );
	}
}

void AKRGameState::SubmitCheatTelemetry() const
{
	if( UZUZedivodav* const Telemetry = UKRGameInstance::GetTelemetryInstanceFromWorld( GetWorld() ) )
	{
		// One active cheat of the three is enough to report true.
		Telemetry->SetStateBool( TEXT( "using_cheats" ), mCheatNoCost || mCheatNoPower || mCheatNoFuel );
	}
}

void AKRGameState::HandleMatchHasStarted()
{
	// Nobody may fall through ground that is still to come.
	GetWorld()->BlockTillLevelStreamingCompleted();
	Super::HandleMatchHasStarted();
}

// ---------------------------------------------------------------------------------------------------------------------
// Session

void AKRGameState::SetSessionName( const FString& inName )
{
	mReplicatedSessionName = inName;
	// On a client this changes only the local copy and tells no listeners. They hear of a name
	// when it arrives from the server.
	if( HasAuthority() )
	{
		OnRep_SessionName();
	}
}

void AKRGameState::OnRep_SessionName() { OnSessionNameChanged.Broadcast( mReplicatedSessionName ); }

FDateTime AKRGameState::GetServerLocalDateTime() const
{
	if( !HasAuthority() )
	{
		// Adds the elapsed server time to the server's clock reading at the start, so the client's
		// own clock and time zone play no part. The cast drops fractions of a second: at 90.7
		// seconds, 90 * 10,000,000 = 900,000,000 ticks are added.
		return FDateTime( mServerLocalDateTimeTicksAtInit + int64( GetServerWorldTimeSeconds() ) * ETimespan::TicksPerSecond );
	}
	FDateTime Overridden;
	// An overridden event date takes the place of the real clock. This applies only on the server,
	// as clients have returned above.
	return AKREventSubsystem::GetOverridenEventDateTime( EEvents::EV_Christmas, Overridden ) ? Overridden : FDateTime::Now();
}

void AKRGameState::SetCreativeModeEnabled()
{
	// A client only forwards the request and leaves its own flag alone until the server's value is
	// replicated.
	if( !HasAuthority() )
	{
		if( UKRGameStateRemoteCallObject* const RemoteCalls = UKRGameStateRemoteCallObject::Get( GetWorld() ) )
		{
			RemoteCalls->Server_SetCreativeModeEnabled();
		}
	}
	else if( !mIsCreativeModeEnabled )
	{
		// The mode can be switched on here but not off. A repeated call on the server does
		// nothing, so listeners are not told twice. The flag is set before the notify, which reads
		// it.
		mIsCreativeModeEnabled = true;
		OnRep_CreativeModeEnabled();
	}
}

void AKRGameState::OnRep_CreativeModeEnabled()
{
	const UGameInstance* const GameInstance = GetGameInstance();
	if( UCommonUserSubsystem* const Users = GameInstance ? GameInstance->GetSubsystem<UCommonUserSubsystem>() : nullptr )
	{
		// Achievements follow the inverse of the mode, so they are off while creative mode is on.
		Users->SetAchievementsEnabled( !mIsCreativeModeEnabled );
	}
	mOnCreativeModeEnabledChanged.Broadcast( mIsCreativeModeEnabled );
}

void AKRGameState::OnRep_MapAreaVisited()
{
	// Last() asserts on an empty array, and an update may bring one.
	if( !mVisitedMapAreas.IsEmpty() )
	{
		MapAreaVisistedDelegate.Broadcast( mVisitedMapAreas.Last() );
	}
}

void AKRGameState::OnRep_TetrominoLeaderBoard() { mOnTetrominoLeaderBoardUpdated.Broadcast(); }
