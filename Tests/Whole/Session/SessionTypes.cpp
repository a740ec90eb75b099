/*
 * Gives the session tests' helper classes their behavior: what they replicate, what they note
 * down, and how a game state gets its map manager early. The server hands out one component for a
 * game mode, and that component writes the calls it receives into a list shared by the whole
 * class.
 */
#include "SessionTypes.h"

#include "Engine/World.h"
#include "Map/KRMapManager.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"

ATestStateActor::ATestStateActor()
{
	bReplicates = true;
	bAlwaysRelevant = true;
}

void ATestStateActor::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	DOREPLIFETIME(ATestStateActor, State);
}

void UAskingRemoteCallObject::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	DOREPLIFETIME(UAskingRemoteCallObject, mForceNetField_UAskingRemoteCallObject);
}

void UAskingRemoteCallObject::Server_Ask_Implementation(int32 Question) { Heard = Question; }

void ALoadedGameState::Init()
{
	FActorSpawnParameters Parameters;
	Parameters.Name = TEXT("FromASave");
	mMapManager = GetWorld()->SpawnActor<AKRMapManager>(Parameters);
	// Comes last, so that the base class already finds mMapManager set.
	Super::Init();
}

TArray<FString> UTestServerComponent::Calls;
bool USessionTestServer::bIsThere = false;

void UTestServerComponent::OnInitGame(const FString& MapName, const FString& Options, FString& ErrorMessage) { Calls.Add(TEXT("OnInitGame ") + Options); }

TSubclassOf<AGameSession> UTestServerComponent::GetGameSessionClass(TSubclassOf<AGameSession> ConfiguredClass) const { return ATestGameSession::StaticClass(); }

UKRDedicatedServerGameModeComponentInterface* USessionTestServer::GetGameModeComponent(AKRGameMode* GameMode)
{
	// The outer tells whose component it is: the same game mode gets the same object again,
	// another one gets a new object.
	if (!Component || Component->GetOuter() != GameMode)
	{
		Component = NewObject<UTestServerComponent>(GameMode);
	}
	return Component;
}
