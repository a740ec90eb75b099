#include "KRGameMode.h"

#include "Character/KRCharacterPlayer.h"
#include "Engine/GameInstance.h"
#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "Engine/World.h"
#include "GameFramework/GameSession.h"
#include "Internationalization/StringTableRegistry.h"
#include "Kismet/GameplayStatics.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "KRRemoteCallObject.h"
#include "Online/KRClientIdentity.h"
#include "Player/KRChatManager.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Server/KRDedicatedServerInterface.h"
#include "TimerManager.h"
#include "World/KRTimeSubsystem.h"

/** Returns the identity of the login URL, which is empty if there is none. Unset if it is damaged. */
static TOptional<FClientIdentityInfo> ReadClientIdentity( const FString& options )
{
	const FString Text = UGameplayStatics::ParseOption( options, FClientIdentityInfo::LoginOption );
	return Text.IsEmpty() ? FClientIdentityInfo() : FClientIdentityInfo::FromHexString( Text );
}

/** Returns what a customer of an internet provider cannot choose of his address: all of it in IPv4, and the network in IPv6, which is the first half. */
static FString GetHost( const FString& address )
{
	FString Front;
	FString Back;
	if( !address.Contains( TEXT( ":" ) ) )
	{
		return address;
	}
	if( !address.Split( TEXT( "::" ), &Front, &Back ) ) // stands for as many zeros as are missing
	{
		Front = address;
	}
	constexpr int32 NumParts = 8;
	TArray<FString> Parts;
	TArray<FString> LastParts;
	Front.ParseIntoArray( Parts, TEXT( ":" ) );
	Back.ParseIntoArray( LastParts, TEXT( ":" ) );
	while( Parts.Num() + LastParts.Num() < NumParts )
	{
		Parts.Add( TEXT( "0" ) );
	}
	Parts.Append( LastParts );
	Parts.SetNum( NumParts / 2 );
	return FString::Join( Parts, TEXT( ":" ) );
}

namespace
{
	/** What has become of the clients with which a joining player has played before. Those without a connection do not count. */
	struct FOldClients
	{
		TArray<APlayerController*> Gone;
		bool IsAnyInDoubt = false; // Whether one may have fallen silent before the login began, but not yet for so long that it counts as gone.
	};
}

/**
 * Finds the clients that a joining player may have left behind.
 *
 * After a crash, the old connection stays open until it times out, and keeps the player's state, his body and his place on the server. But anybody can send the
 * identity of somebody else who is only silent for a moment. So a login from another host must wait longer until the old client counts as gone.
 */
static FOldClients FindOldClients( UWorld* world, const FClientIdentityInfo& joining, const FString& address, double loginTime = 0.0 )
{
	constexpr double MaxSilenceSeconds = 2.0; // A running client sends a packet at least once a second.
	constexpr double MaxSilenceSecondsForOtherHost = 15.0; // A bad line may be dead for some seconds.
	constexpr double MaxPacketDelaySeconds = 0.5; // A client may have crashed, and its last packets arrive only after the login began.
	FOldClients Found;
	for( FConstPlayerControllerIterator It = world->GetPlayerControllerIterator(); It && !joining.IsEmpty(); ++It )
	{
		APlayerController* const Controller = It->Get();
		UNetConnection* const Connection = Controller ? Controller->GetNetConnection() : nullptr;
		const AKRPlayerState* const State = Connection ? Controller->GetPlayerState<AKRPlayerState>() : nullptr;
		if( !State || KRClientIdentityMatchScore( joining, State->GetClientIdentity() ) == 0.f )
		{
			continue;
		}
		const bool IsSameHost = GetHost( Connection->LowLevelGetRemoteAddress() ) == GetHost( address );
		if( Connection->Driver->GetElapsedTime() - Connection->LastReceiveTime >= ( IsSameHost ? MaxSilenceSeconds : MaxSilenceSecondsForOtherHost ) )
		{
			Found.Gone.Add( Controller );
		}
		else
		{
			Found.IsAnyInDoubt |= Connection->LastReceiveTime <= loginTime + MaxPacketDelaySeconds;
		}
	}
	return Found;
}

void AKRGameMode::PreLoginAsync(
	const FString& Options, const FString& Address, const FUniqueNetIdRepl& UniqueId, const FOnPreLoginCompleteDelegate& OnComplete )
{
	AnswerLogin( Options, Address, UniqueId, OnComplete, GetWorld()->GetNetDriver()->GetElapsedTime() );
}

void AKRGameMode::AnswerLogin(
	const FString& options, const FString& address, const FUniqueNetIdRepl& uniqueId, const FOnPreLoginCompleteDelegate& onComplete, double loginTime )
{
	const FClientIdentityInfo Identity = ReadClientIdentity( options ).Get( FClientIdentityInfo() );
	const FOldClients OldClients = FindOldClients( GetWorld(), Identity, address, loginTime );
	if( OldClients.IsAnyInDoubt )
	{
		const bool IsFirstLook = loginTime == GetWorld()->GetNetDriver()->GetElapsedTime();
		UE_CLOG( IsFirstLook, LogGame, Log, TEXT( "A login from %s waits until it is certain whether the player's last client is still there" ), *address );
		constexpr float SecondsBetweenLooks = 0.1f;
		const auto LookAgain = [ =, this ] { AnswerLogin( options, address, uniqueId, onComplete, loginTime ); };
		FTimerHandle Handle; // The timers of the game instance also run while the game is paused.
		GetGameInstance()->GetTimerManager().SetTimer( Handle, FTimerDelegate::CreateWeakLambda( this, LookAgain ), SecondsBetweenLooks, false );
		return;
	}
	// The player gets the place of his old client, which leaves only when he is let in.
	const int32 MaxPlayers = GameSession->MaxPlayers;
	const TGuardValue<int32> MorePlayers( GameSession->MaxPlayers, MaxPlayers > 0 ? MaxPlayers + OldClients.Gone.Num() : MaxPlayers );
	Super::PreLoginAsync( options, address, uniqueId, onComplete );
}

void AKRGameMode::PreLogin( const FString& Options, const FString& Address, const FUniqueNetIdRepl& UniqueId, FString& ErrorMessage )
{
	Super::PreLogin( Options, Address, UniqueId, ErrorMessage );
	const FClientIdentityInfo Identity = ReadClientIdentity( Options ).Get( FClientIdentityInfo() );
	if( ErrorMessage.IsEmpty() && !IsKnownPlayer( Identity ) && !AdmitStranger( GetHost( Address ) ) )
	{
		ErrorMessage = TEXT( "Too many new players have come from your address. Try again in a minute." );
	}
}

APlayerController* AKRGameMode::Login(
	UPlayer* NewPlayer, ENetRole InRemoteRole, const FString& Portal, const FString& Options, const FUniqueNetIdRepl& UniqueId, FString& ErrorMessage )
{
	TSharedPtr<void> LoginDatum;
	if( mDedicatedServerInterface && !mDedicatedServerInterface->OnLogin( NewPlayer, Options, UniqueId, ErrorMessage, LoginDatum ) )
	{
		return nullptr;
	}
	const TOptional<FClientIdentityInfo> ReadIdentity = ReadClientIdentity( Options );
	const FClientIdentityInfo Identity = ReadIdentity.Get( FClientIdentityInfo() );
	if( UNetConnection* const Connection = Cast<UNetConnection>( NewPlayer ) )
	{
		// The player needs the place, the state and the body. They are taken only now, so that a login that is refused throws nobody out.
		for( APlayerController* const OldClient : FindOldClients( GetWorld(), Identity, Connection->LowLevelGetRemoteAddress() ).Gone )
		{
			UE_LOG( LogGame, Log, TEXT( "'%s' joins again, so the player's silent connection is closed" ), *OldClient->PlayerState->GetPlayerName() );
			OldClient->Destroy();
		}
	}
	APlayerController* const Controller = Super::Login( NewPlayer, InRemoteRole, Portal, Options, UniqueId, ErrorMessage );
	if( !Controller )
	{
		return nullptr;
	}
	if( mDedicatedServerInterface )
	{
		mDedicatedServerInterface->OnLoginSucceeded( Controller, LoginDatum );
	}
	if( AKRPlayerState* const NewPlayerState = Controller->GetPlayerState<AKRPlayerState>(); IsValid( NewPlayerState ) )
	{
		NewPlayerState->SetClientIdentity( Identity );
		UE_CLOG( !ReadIdentity, LogGame, Warning, TEXT( "The client identity of '%s' cannot be read: the player joins without one" ),
			*NewPlayerState->GetPlayerName() );
	}
	return Controller;
}

void AKRGameMode::PostLogin( APlayerController* NewPlayer )
{
	if( AKRPlayerController* const Controller = Cast<AKRPlayerController>( NewPlayer ) )
	{
		for( const TSubclassOf<UKRRemoteCallObject>& Class : mRemoteCallObjectsClassNames )
		{
			Controller->RegisterRemoteCallObjectClass( Class );
		}
		Controller->Server_Respawn();
	}

	Super::PostLogin( NewPlayer );

	if( AKRTimeOfDaySubsystem* const TimeOfDay = AKRTimeOfDaySubsystem::Get( GetWorld() ) )
	{
		TimeOfDay->ForceReplicateTimeToClients();
	}

	AKRPlayerState* const NewPlayerState = NewPlayer->GetPlayerState<AKRPlayerState>();
	AKRGameState* const State = GetGameState<AKRGameState>();
	if( NewPlayerState && State )
	{
		NewPlayerState->SetupLocalPlayer();
		State->ClaimPlayerColor( NewPlayerState );
		BroadcastPlayerMessage( *NewPlayerState, TEXT( "Players/Messages/JoinedGame" ) );
	}
}

void AKRGameMode::Logout( AController* Exiting )
{
	Exiting->UnPossess();

	AKRPlayerState* const LeavingState = Exiting->GetPlayerState<AKRPlayerState>();
	AKRGameState* const State = GetGameState<AKRGameState>();
	if( LeavingState && State )
	{
		BroadcastPlayerMessage( *LeavingState, TEXT( "Players/Messages/LeftGame" ) );
		State->ReleasePlayerColor( LeavingState );
	}

	Super::Logout( Exiting );

	if( mDedicatedServerInterface )
	{
		mDedicatedServerInterface->OnLogout( Exiting );
	}
}

void AKRGameMode::BroadcastPlayerMessage( AKRPlayerState& sender, const TCHAR* key ) const
{
	const AKRGameState* const State = GetGameState<AKRGameState>();
	if( State->mChatManager )
	{
		const FText Message = FText::FromStringTable( TEXT( "Menus_UI" ), key );
		State->mChatManager->Multicast_BroadcastChatMessage( FChatMessageStruct( Message.ToString(), &sender, State->GetServerWorldTimeSeconds() ) );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Returning players

bool AKRGameMode::FindInactivePlayer( APlayerController* PC )
{
	check( PC && PC->PlayerState );
	InactivePlayerArray.RemoveAll( []( const APlayerState* state ) { return !IsValid( state ); } );
	AKRPlayerState* const State = MustSpectate( PC ) ? nullptr : ChooseInactiveState( *PC );
	if( !State )
	{
		return false;
	}
	const AKRPlayerState* const FreshState = PC->GetPlayerState<AKRPlayerState>();
	const FClientIdentityInfo Identity = FreshState ? FreshState->GetClientIdentity() : FClientIdentityInfo();
	TakeOverInactiveState( *PC, *State );

	// Whoever has played at two machines has left two bodies. He must not get the other one the next time.
	for( APlayerState* const Other : TArray<APlayerState*>( InactivePlayerArray ) )
	{
		AKRPlayerState* const OtherState = Cast<AKRPlayerState>( Other );
		if( OtherState && KRClientIdentityMatchScore( Identity, OtherState->GetClientIdentity() ) > 0.f )
		{
			UE_LOG( LogGame, Log, TEXT( "Substracting identity of player known as (%s) from player state with last known name of (%s)." ),
				*State->GetPlayerName(), *OtherState->GetPlayerName() );
			SubtractIdentity( *OtherState, State->GetClientIdentity() );
		}
	}
	State->SetClientIdentity( KRMergeClientIdentity( Identity, State->GetClientIdentity() ) );
	return true;
}

void AKRGameMode::TakeOverInactiveState( APlayerController& controller, AKRPlayerState& inactiveState )
{
	APlayerState* const FreshState = controller.PlayerState;
	controller.PlayerState = &inactiveState;
	inactiveState.SetOwner( &controller );
	inactiveState.SetReplicates( true );
	inactiveState.SetLifeSpan( 0.f );
	inactiveState.SetPlayerId( FreshState->GetPlayerId() ); // A save does not hold the ids, so all states from it have the same.
	OverridePlayerState( &controller, FreshState );

	// The fresh state leaves the array first, because it may hold the very slot that the returning player had.
	GameState->RemovePlayerState( FreshState );
	GameState->AddPlayerState( &inactiveState );
	InactivePlayerArray.Remove( &inactiveState );

	// Without its id, the fresh state does not take the player out of the online session when it is destroyed.
	FreshState->SetIsInactive( true );
	FreshState->SetUniqueId( FUniqueNetIdRepl() );
	FreshState->Destroy();
	inactiveState.OnReactivated();
}

bool AKRGameMode::IsValidPawnToReclaim( const APawn* pawn ) const
{
	const AKRCharacterPlayer* const Character = Cast<AKRCharacterPlayer>( pawn );
	return IsValid( Character ) && Character->IsAliveAndWell() && !Character->IsPossessed();
}
