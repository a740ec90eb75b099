/*
 * Decides who may join a game and keeps the players' registration. The game mode calls InitOptions
 * first, then ApproveLogin for each login, RegisterPlayer for an admitted player and NotifyLogout
 * when he leaves. The limits are compared with counts that the game mode takes afresh from the
 * world, so no separate tally can go stale.
 */
#include "GameFramework/GameSession.h"

#include "Engine/Engine.h"
#include "Engine/World.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/OnlineSession.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/PlayerState.h"
#include "Kismet/GameplayStatics.h"

DEFINE_LOG_CATEGORY_STATIC(LogGameSession, Log, All);

AGameSession::AGameSession(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, SessionName(TEXT("GameSession"))
{}

int32 AGameSession::GetNextPlayerID()
{
	// Static, so the count goes on over map changes and sessions of the same process. The first id
	// given is 256.
	static int32 Last = 255; // ids up to 255 were once used for the players of one machine
	return ++Last;
}

void AGameSession::InitOptions(const FString& Options)
{
	// The present value is the default, so a missing option keeps the configured limit.
	MaxPlayers = UGameplayStatics::GetIntOption(Options, TEXT("MaxPlayers"), MaxPlayers);
	MaxSpectators = UGameplayStatics::GetIntOption(Options, TEXT("MaxSpectators"), MaxSpectators);
}

FString AGameSession::ApproveLogin(const FString& Options)
{
	// Only the exact value "1" makes a spectator.
	const bool bSpectator = UGameplayStatics::ParseOption(Options, TEXT("SpectatorOnly")) == TEXT("1");
	if (AtCapacity(bSpectator))
	{
		return TEXT("Server full.");
	}
	const int32 SplitscreenCount = UGameplayStatics::GetIntOption(Options, TEXT("SplitscreenCount"), 0);
	// A missing option counts as 0 and passes. With a limit of 4, a count of 4 passes and 5 is
	// refused.
	if (SplitscreenCount > MaxSplitscreensPerConnection)
	{
		UE_LOG(LogGameSession, Warning, TEXT("ApproveLogin: A maximum of %i splitscreen players are allowed"), MaxSplitscreensPerConnection);
		return TEXT("Maximum splitscreen players");
	}
	return FString();
}

bool AGameSession::AtCapacity(bool bSpectator)
{
	if (GetNetMode() == NM_Standalone)
	{
		return false;
	}
	AGameModeBase* GameMode = GetWorld()->GetAuthGameMode();
	if (bSpectator)
	{
		// On a listen server, a spectator may enter while there are no players, whatever the
		// limit. Unlike MaxPlayers, a limit of 0 does not mean unlimited here.
		return GameMode->GetNumSpectators() >= MaxSpectators && (GetNetMode() != NM_ListenServer || GameMode->GetNumPlayers() > 0);
	}
	// The newcomer is not counted yet: with a limit of 16, he enters as long as at most 15 are
	// present. A limit of 0 or less admits everyone.
	return MaxPlayers > 0 && GameMode->GetNumPlayers() >= MaxPlayers;
}

void AGameSession::RegisterPlayer(APlayerController* NewPlayer, const FUniqueNetIdRepl& UniqueId, bool bWasFromInvite)
{
	if (NewPlayer && NewPlayer->PlayerState)
	{
		NewPlayer->PlayerState->SetPlayerId(GetNextPlayerID());
		NewPlayer->PlayerState->SetUniqueId(UniqueId);
		NewPlayer->PlayerState->RegisterPlayerWithSession(bWasFromInvite);
	}
}

void AGameSession::NotifyLogout(const APlayerController* PC)
{
	// The caller must pass a controller that is not null. Its player state may be missing, and
	// then the named session is not notified.
	UnregisterPlayer(PC);
	if (PC->PlayerState)
	{
		NotifyLogout(SessionName, PC->PlayerState->GetUniqueId());
	}
}

bool AGameSession::KickPlayer(APlayerController* KickedPlayer, const FText& KickReason)
{
	// A local player owns the game, so he cannot be kicked.
	if (!KickedPlayer || !KickedPlayer->GetNetConnection())
	{
		return false;
	}
	// Sent before the destruction, because a destroyed controller can no longer reach its client.
	KickedPlayer->ClientWasKicked(KickReason);
	KickedPlayer->Destroy();
	return true;
}

void AGameSession::ReturnToMainMenuHost()
{
	const FText Reason = NSLOCTEXT("NetworkErrors", "HostHasLeft", "Host has left the game.");
	APlayerController* Local = nullptr;
	for (FConstPlayerControllerIterator It = GetWorld()->GetPlayerControllerIterator(); It; ++It)
	{
		if ((*It)->GetNetConnection())
		{
			(*It)->ClientReturnToMainMenuWithTextReason(Reason);
		}
		else
		{
			Local = It->Get();
		}
	}
	if (Local)
	{
		Local->ClientReturnToMainMenuWithTextReason(FText::GetEmpty()); // the local player leaves last, because that ends the session
	}
}

void UOnlineSession::HandleDisconnect(UWorld* World, UNetDriver* NetDriver) { GEngine->HandleDisconnect(World, NetDriver); }

#include UE_INLINE_GENERATED_CPP_BY_NAME(GameSession)
#include UE_INLINE_GENERATED_CPP_BY_NAME(OnlineSession)
