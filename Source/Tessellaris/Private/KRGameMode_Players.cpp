#include "KRGameMode.h"

#include "Character/KRCharacterPlayer.h"
#include "Engine/GameInstance.h"
#include "Engine/LocalPlayer.h"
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
	/** A client that has a connection, and that a joining player may have left behind. */
	struct FLastClient
	{
		APlayerController* Controller;
		double SilentSeconds;
		double SecondsLeft; // Until the client is taken for gone if it stays silent; 0 if it is.
	};
}

/** While somebody plays, his client answers the server in nearly every frame. */
static constexpr double UsualSilenceSeconds = 0.25;

/**
 * Returns the clients that a joining player may have left behind.
 *
 * After a crash, the old connection stays open until it times out. A player who returned before that would begin anew, and would find no room on a full
 * server. But anybody can send the identity of somebody else who is only silent for a moment. So a login from another host must wait longer.
 */
static TArray<FLastClient> FindLastClients( UWorld* world, const FString& options, const FString& address )
{
	constexpr double MaxSilenceSeconds = 2.0; // A running client sends a packet at least once a second.
	constexpr double MaxSilenceSecondsForOtherHost = 15.0; // A bad line may be dead for some seconds.
	const FClientIdentityInfo Joining = ReadClientIdentity( options ).Get( FClientIdentityInfo() );
	TArray<FLastClient> Found;
	for( FConstPlayerControllerIterator It = world->GetPlayerControllerIterator(); It && !Joining.IsEmpty(); ++It )
	{
		APlayerController* const Controller = It->Get();
		UNetConnection* const Connection = Controller ? Controller->GetNetConnection() : nullptr;
		const AKRPlayerState* const State = Connection ? Controller->GetPlayerState<AKRPlayerState>() : nullptr;
		if( State && KRClientIdentityMatchScore( Joining, State->GetClientIdentity() ) > 0.f )
		{
			const bool IsSameHost = GetHost( Connection->LowLevelGetRemoteAddress() ) == GetHost( address );
			const double Silence = Connection->Driver->GetElapsedTime() - Connection->LastReceiveTime;
			Found.Add( { Controller, Silence, FMath::Max( ( IsSameHost ? MaxSilenceSeconds : MaxSilenceSecondsForOtherHost ) - Silence, 0.0 ) } );
		}
	}
	return Found;
}

/** Logs out the clients that a joining player has left behind, so that he can take his state and his body back. */
static void LogOutGoneClients( UWorld* world, const FString& options, const FString& address )
{
	for( const FLastClient& Client : FindLastClients( world, options, address ) )
	{
		if( Client.SecondsLeft == 0.0 )
		{
			UE_LOG( LogGame, Log, TEXT( "'%s' joins again, so the player's silent connection is closed" ), *Client.Controller->PlayerState->GetPlayerName() );
			Client.Controller->Destroy();
		}
	}
}

void AKRGameMode::PreLoginAsync(
	const FString& Options, const FString& Address, const FUniqueNetIdRepl& UniqueId, const FOnPreLoginCompleteDelegate& OnComplete )
{
	const auto RunAfter = [ this ]( double seconds, const auto& function )
	{
		if( seconds == 0.0 )
		{
			function();
			return;
		}
		constexpr double Reserve = 0.1; // The timer may run in a frame before the time is over.
		FTimerHandle Handle; // The timers of the game instance also run while the game is paused.
		GetGameInstance()->GetTimerManager().SetTimer( Handle, FTimerDelegate::CreateWeakLambda( this, function ), float( seconds + Reserve ), false );
	};
	const auto Answer = [ this, Options, Address, UniqueId, OnComplete ] { Super::PreLoginAsync( Options, Address, UniqueId, OnComplete ); };
	const auto AnswerWhenCertain = [ this, Options, Address, Answer, RunAfter ]
	{
		double Wait = 0.0;
		for( const FLastClient& Client : FindLastClients( GetWorld(), Options, Address ) )
		{
			Wait = FMath::Max( Wait, Client.SilentSeconds > UsualSilenceSeconds ? Client.SecondsLeft : 0.0 );
		}
		UE_CLOG(
			Wait > 0.0, LogGame, Log, TEXT( "A login from %s waits for %.1f seconds, because the player's last client may still be there" ), *Address, Wait );
		RunAfter( Wait, Answer );
	};
	// A client that has crashed only a moment ago does not look silent yet.
	RunAfter( FindLastClients( GetWorld(), Options, Address ).IsEmpty() ? 0.0 : UsualSilenceSeconds, AnswerWhenCertain );
}

void AKRGameMode::PreLogin( const FString& Options, const FString& Address, const FUniqueNetIdRepl& UniqueId, FString& ErrorMessage )
{
	// The player gets the place of his old client, which leaves only when he is let in.
	const int32 NumGone = FindLastClients( GetWorld(), Options, Address ).FilterByPredicate( []( const auto& each ) { return each.SecondsLeft == 0.0; } ).Num();
	const int32 MaxPlayers = GameSession->MaxPlayers;
	const TGuardValue<int32> MorePlayers( GameSession->MaxPlayers, MaxPlayers > 0 ? MaxPlayers + NumGone : MaxPlayers );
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
	if( UNetConnection* const Connection = Cast<UNetConnection>( NewPlayer ) )
	{
		LogOutGoneClients( GetWorld(), Options, Connection->LowLevelGetRemoteAddress() );
	}
	const TOptional<FClientIdentityInfo> Identity = ReadClientIdentity( Options );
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
		NewPlayerState->SetClientIdentity( Identity.Get( FClientIdentityInfo() ) );
		UE_CLOG(
			!Identity, LogGame, Warning, TEXT( "The client identity of '%s' cannot be read: the player joins without one" ), *NewPlayerState->GetPlayerName() );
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
	if( MustSpectate( PC ) )
	{
		return false;
	}
	const AKRPlayerState* const FreshState = PC->GetPlayerState<AKRPlayerState>();
	const bool CanBeMatched = IsValid( FreshState );
	const FClientIdentityInfo Identity = CanBeMatched ? FreshState->GetClientIdentity() : FClientIdentityInfo();

	const ULocalPlayer* const LocalPlayer = PC->GetLocalPlayer();
	const bool IsOfflineHost = LocalPlayer && !LocalPlayer->GetPreferredUniqueNetId().IsValid();
	const bool IsFound = ( CanBeMatched && TakeOverBestMatch( *PC, Identity ) ) || ( ( mAllowPossessAny || IsOfflineHost ) && TakeOverAnyLivingPlayer( *PC ) );
	if( IsFound )
	{
		AKRPlayerState* const ReturnedState = PC->GetPlayerState<AKRPlayerState>();
		ReturnedState->SetClientIdentity( KRMergeClientIdentity( Identity, ReturnedState->GetClientIdentity() ) );
	}
	return IsFound;
}

bool AKRGameMode::TakeOverBestMatch( APlayerController& controller, const FClientIdentityInfo& identity )
{
	InactivePlayerArray.RemoveAll( []( const APlayerState* state ) { return !IsValid( state ); } );

	TArray<AKRPlayerState*> Candidates;
	AKRPlayerState* Winner = nullptr;
	float BestScore = 0.f;
	for( APlayerState* const Inactive : InactivePlayerArray )
	{
		AKRPlayerState* const Candidate = Cast<AKRPlayerState>( Inactive );
		const float Score = Candidate ? KRClientIdentityMatchScore( identity, Candidate->GetClientIdentity() ) : 0.f;
		if( Score > 0.f )
		{
			Candidates.Add( Candidate );
		}
		if( Score > BestScore )
		{
			Winner = Candidate;
			BestScore = Score;
		}
	}
	if( !Winner )
	{
		return false;
	}

	TakeOverInactiveState( controller, *Winner );
	Candidates.Remove( Winner );
	for( AKRPlayerState* const Loser : Candidates )
	{
		UE_LOG( LogGame, Log, TEXT( "Substracting identity of player known as (%s) from player state with last known name of (%s)." ), *Winner->GetPlayerName(),
			*Loser->GetPlayerName() );
		SubtractIdentity( *Loser, Winner->GetClientIdentity() );
	}
	return true;
}

bool AKRGameMode::TakeOverAnyLivingPlayer( APlayerController& controller )
{
	for( APlayerState* const Inactive : InactivePlayerArray )
	{
		AKRPlayerState* const Candidate = Cast<AKRPlayerState>( Inactive );
		const AKRCharacterPlayer* const Body = IsValid( Candidate ) ? Cast<AKRCharacterPlayer>( Candidate->GetOwnedPawn() ) : nullptr;
		if( IsValid( Body ) && Body->IsAliveAndWell() )
		{
			UE_LOG( LogGame, Log, TEXT( "AllowPossessAny taking over first inactive state (%s) for player state (%s) " ), *Candidate->GetName(),
				*controller.PlayerState->GetName() );
			TakeOverInactiveState( controller, *Candidate );
			return true;
		}
	}
	return false;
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
