/*
 * Keeps the record of one player and registers it with the game state, from
 * PostInitializeComponents until Destroyed. Setters that should show at once on clients call the
 * matching notify by hand and force a net update. CopyProperties and OverrideWith carry the data
 * between two records, in opposite directions, and Duplicate spawns the second record. The link to
 * the pawn is kept through SetPawnPrivate, which also follows the pawn's destruction.
 */
#include "GameFramework/PlayerState.h"

#include "Engine/World.h"
#include "GameFramework/GameStateBase.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"

APlayerState::APlayerState(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, bIsSpectator(false)
	, bOnlySpectator(false)
	, bIsABot(false)
	, bIsInactive(false)
	, bFromPreviousLevel(false)
{
	bReplicates = true;
	bAlwaysRelevant = true;
	bNetLoadOnClient = false;
	// One update a second is slow for a visible change, hence the ForceNetUpdate calls in Reset
	// and SetPlayerName.
	NetUpdateFrequency = 1.f;
}

void APlayerState::PostInitializeComponents()
{
	Super::PostInitializeComponents();
	UWorld* World = GetWorld();
	// A client may not have received the game state yet, in which case nothing is added here.
	if (AGameStateBase* GameState = World->GetGameState())
	{
		GameState->AddPlayerState(this);
	}
	if (HasAuthority())
	{
		// The cast drops the fraction, so a player who joins at 12.9 seconds gets 12.
		StartTime = static_cast<int32>(World->GetTimeSeconds());
	}
}

void APlayerState::Destroyed()
{
	if (AGameStateBase* GameState = GetWorld()->GetGameState())
	{
		GameState->RemovePlayerState(this);
	}
	UnregisterPlayerWithSession();
	Super::Destroyed();
}

void APlayerState::Reset()
{
	Super::Reset();
	SetScore(0.f);
	ForceNetUpdate();
}

void APlayerState::SetUniqueId(const FUniqueNetIdRepl& NewUniqueId)
{
	UniqueId = NewUniqueId;
	OnSetUniqueId();
}

void APlayerState::SetPlayerName(const FString& S)
{
	SetPlayerNameInternal(S);
	// The engine calls this notify on receiving clients, so the side that sets the name has to
	// call it itself.
	OnRep_PlayerName();
	ForceNetUpdate();
}

void APlayerState::OnRep_PlayerName() {}

void APlayerState::OnRep_bIsInactive()
{
	if (AGameStateBase* GameState = GetWorld()->GetGameState())
	{
		// Taking the state out first and adding it again files it by its present flag: an active
		// one ends up listed once, an inactive one not at all.
		GameState->RemovePlayerState(this);
		GameState->AddPlayerState(this); // does nothing for an inactive state
	}
}

void APlayerState::OnRep_UniqueId() { OnSetUniqueId(); }

void APlayerState::SetPawnPrivate(APawn* InPawn)
{
	APawn* OldPawn = PawnPrivate;
	// Setting the same pawn again must not reach AddDynamic, which expects the delegate not to be
	// bound yet.
	if (OldPawn == InPawn)
	{
		return;
	}
	if (OldPawn)
	{
		OldPawn->OnDestroyed.RemoveDynamic(this, &APlayerState::OnPawnPrivateDestroyed);
	}
	PawnPrivate = InPawn;
	if (PawnPrivate)
	{
		PawnPrivate->OnDestroyed.AddDynamic(this, &APlayerState::OnPawnPrivateDestroyed);
	}
	OnPawnSet.Broadcast(this, PawnPrivate, OldPawn);
}

void APlayerState::OnPawnPrivateDestroyed(AActor* InActor)
{
	// The destruction of a pawn that has since been replaced leaves the current one alone.
	if (InActor == PawnPrivate)
	{
		SetPawnPrivate(nullptr);
	}
}

APlayerController* APlayerState::GetPlayerController() const { return Cast<APlayerController>(GetOwner()); }

AController* APlayerState::GetOwningController() const { return Cast<AController>(GetOwner()); }

void APlayerState::ClientInitialize(AController* C) { SetOwner(C); }

void APlayerState::CopyProperties(APlayerState* PlayerState)
{
	// The argument is the destination here, whereas in OverrideWith it is the source.
	PlayerState->SetScore(GetScore());
	PlayerState->SetCompressedPing(GetCompressedPing());
	PlayerState->ExactPing = ExactPing;
	PlayerState->SetPlayerId(GetPlayerId());
	PlayerState->SetUniqueId(GetUniqueId());
	PlayerState->SetPlayerNameInternal(GetPlayerName());
	PlayerState->SetStartTime(GetStartTime());
	PlayerState->SavedNetworkAddress = SavedNetworkAddress;
}

void APlayerState::OverrideWith(APlayerState* PlayerState)
{
	SetIsSpectator(PlayerState->IsSpectator());
	SetIsOnlyASpectator(PlayerState->IsOnlyASpectator());
	SetUniqueId(PlayerState->GetUniqueId());
	SetPlayerNameInternal(PlayerState->GetPlayerName());
	SavedNetworkAddress = PlayerState->SavedNetworkAddress;
}

APlayerState* APlayerState::Duplicate()
{
	FActorSpawnParameters Params;
	Params.Instigator = GetInstigator();
	Params.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AlwaysSpawn;
	Params.ObjectFlags = RF_Transient;
	APlayerState* Copy = GetWorld()->SpawnActor<APlayerState>(GetClass(), GetActorLocation(), GetActorRotation(), Params);
	// The spawn can fail, and the caller then gets null.
	if (Copy)
	{
		DispatchCopyProperties(Copy);
	}
	return Copy;
}

void APlayerState::OnDeactivated()
{
	Destroy(); // the game mode has kept a copy in case the player returns
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(PlayerState)
