// Registers the replicated properties of the engine's own classes.

#include "Components/ActorComponent.h"
#include "Components/ChildActorComponent.h"
#include "Components/SceneComponent.h"
#include "Components/StaticMeshComponent.h"
#include "GameFramework/Controller.h"
#include "GameFramework/GameState.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/PlayerState.h"
#include "GameFramework/WorldSettings.h"
#include "Net/UnrealNetwork.h"

/** For properties whose changes are marked, or may reach the clients half a second late. */
static FDoRepLifetimeParams Pushed(ELifetimeCondition Condition = COND_None, ELifetimeRepNotifyCondition NotifyCondition = REPNOTIFY_OnChanged)
{
	// The fields are filled by position, so their order must match FDoRepLifetimeParams. The last
	// one, true, is its bIsPushBased flag: under the push model a property is compared for changes
	// after it has been marked dirty, not on each replication pass.
	return { Condition, NotifyCondition, true };
}

void AActor::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	// The parent class appends its own properties to the same array. Without this call they would
	// drop out of replication for actors, and the same holds for the Super calls in the other
	// classes.
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	// The roles are missing here, because they differ between clients. The actor channels send them.
	DOREPLIFETIME_WITH_PARAMS(AActor, bReplicateMovement, Pushed());
	DOREPLIFETIME_WITH_PARAMS(AActor, bTearOff, Pushed());
	DOREPLIFETIME_WITH_PARAMS(AActor, bHidden, Pushed());
	DOREPLIFETIME_WITH_PARAMS(AActor, bCanBeDamaged, Pushed());
	DOREPLIFETIME_WITH_PARAMS(AActor, Owner, Pushed());
	DOREPLIFETIME_WITH_PARAMS(AActor, Instigator, Pushed());
	// COND_SimulatedOrPhysics leaves out the client that controls the actor itself, unless physics
	// is replicated. REPNOTIFY_Always runs the notify even if the received value equals the local
	// one. That matters because a client moves the actor by itself between updates and may have to
	// be put back to the same value.
	DOREPLIFETIME_WITH_PARAMS(AActor, ReplicatedMovement, Pushed(COND_SimulatedOrPhysics, REPNOTIFY_Always));
	DOREPLIFETIME_WITH_PARAMS(AActor, AttachmentReplication, Pushed());
}

void UActorComponent::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	// Code that changes this flag on the server has to mark it dirty, since a plain assignment is
	// not noticed at once.
	DOREPLIFETIME_WITH_PARAMS(UActorComponent, bIsActive, Pushed());
}

void USceneComponent::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	// The parent, the socket and the relative transform describe one placement together: the same
	// RelativeLocation means another place in the world under another parent.
	DOREPLIFETIME_WITH_PARAMS(USceneComponent, AttachParent, Pushed());
	DOREPLIFETIME_WITH_PARAMS(USceneComponent, AttachSocketName, Pushed());
	DOREPLIFETIME_WITH_PARAMS(USceneComponent, RelativeLocation, Pushed());
	DOREPLIFETIME_WITH_PARAMS(USceneComponent, RelativeRotation, Pushed());
	DOREPLIFETIME_WITH_PARAMS(USceneComponent, RelativeScale3D, Pushed());
	// These flags change how the relative values are read. With bAbsoluteLocation set,
	// RelativeLocation is a position in the world and the parent's location is ignored.
	DOREPLIFETIME_WITH_PARAMS(USceneComponent, bAbsoluteLocation, Pushed());
	DOREPLIFETIME_WITH_PARAMS(USceneComponent, bAbsoluteRotation, Pushed());
	DOREPLIFETIME_WITH_PARAMS(USceneComponent, bAbsoluteScale, Pushed());
	DOREPLIFETIME_WITH_PARAMS(USceneComponent, bVisible, Pushed());
}

void AWorldSettings::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	// These properties are not push based, so a plain assignment on the server is found by
	// comparison and needs no mark.
	DOREPLIFETIME(AWorldSettings, PauserPlayerState);
	DOREPLIFETIME(AWorldSettings, TimeDilation);
	DOREPLIFETIME(AWorldSettings, CinematicTimeDilation);
	DOREPLIFETIME(AWorldSettings, WorldGravityZ);
}

void AGameStateBase::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	DOREPLIFETIME(AGameStateBase, SpectatorClass);
	// COND_InitialOnly sends the value with the first replication of the actor to a client. A
	// later change on the server does not reach clients that already have the actor.
	DOREPLIFETIME_CONDITION(AGameStateBase, GameModeClass, COND_InitialOnly);
	DOREPLIFETIME(AGameStateBase, ReplicatedWorldTimeSecondsDouble);
	DOREPLIFETIME(AGameStateBase, bReplicatedHasBegunPlay);
}

void AGameState::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	DOREPLIFETIME(AGameState, MatchState);
	// A client that joins at 300 receives 300, but is not sent 301 afterwards, so it has to count
	// on by itself.
	DOREPLIFETIME_CONDITION(AGameState, ElapsedTime, COND_InitialOnly);
}

void APlayerState::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	DOREPLIFETIME(APlayerState, Score);
	DOREPLIFETIME(APlayerState, PlayerNamePrivate);
	// The owning client is left out and does not receive this value from the server.
	DOREPLIFETIME_CONDITION(APlayerState, CompressedPing, COND_SkipOwner);
	DOREPLIFETIME(APlayerState, bIsSpectator);
	DOREPLIFETIME(APlayerState, bOnlySpectator);
	DOREPLIFETIME(APlayerState, bFromPreviousLevel);
	DOREPLIFETIME(APlayerState, StartTime);
	// The four initial-only properties must have their final values before the player state is
	// first replicated, because clients that know it get no correction.
	DOREPLIFETIME_CONDITION(APlayerState, PlayerId, COND_InitialOnly);
	DOREPLIFETIME_CONDITION(APlayerState, bIsABot, COND_InitialOnly);
	DOREPLIFETIME_CONDITION(APlayerState, bIsInactive, COND_InitialOnly);
	DOREPLIFETIME_CONDITION(APlayerState, UniqueId, COND_InitialOnly);
}

void AController::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	DOREPLIFETIME(AController, PlayerState);
	// The notify also runs when the received pawn equals the one the client has already set
	// locally.
	DOREPLIFETIME_CONDITION_NOTIFY(AController, Pawn, COND_None, REPNOTIFY_Always);
}

void APlayerController::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	// Just the client that owns this controller receives the location.
	DOREPLIFETIME_CONDITION(APlayerController, SpawnLocation, COND_OwnerOnly);
}

void APawn::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	// A player controller exists on the server and on its own client, so on other clients
	// Controller stays null for a player's pawn and PlayerState is the link to the player.
	DOREPLIFETIME(APawn, PlayerState);
	DOREPLIFETIME(APawn, Controller);
	// The owner has its own exact view rotation. The other clients need this value to show where
	// the pawn looks.
	DOREPLIFETIME_CONDITION(APawn, RemoteViewPitch, COND_SkipOwner);
}
