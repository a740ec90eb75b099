#pragma once

#include "Buildings.h"
#include "Character/KRCharacterPlayer.h"
#include "FindActor.h"
#include "GameFramework/PlayerController.h"
#include "Inventory/KRInventoryComponent.h"
#include "Resources/KRResourceNode.h"
#include "World/KRRadioactivitySubsystem.h"

/** Plays among the nodes and boulders of the start map. */
class FResourceFixture : public FBuildingFixture
{
public:
	using FResource = TSubclassOf<UKRResourceDescriptor>;

	const FResource TinOre = LoadContentClass(TEXT("Items/Desc_TinOre"));
	const FResource Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
	const FResource Pitchblende = LoadContentClass(TEXT("Items/Desc_Pitchblende"));
	const FResource Water = LoadContentClass(TEXT("Items/Desc_Water"));

	/** Opens a client whose player stands beside an actor of the map, because a node replicates only to players near it. */
	FTestWorld& OpenClientNear(FTestWorld& Server, const TCHAR* ActorName)
	{
		FTestWorld& Client = OpenClient(Server);
		Server->GetFirstPlayerController()->GetPawn()->SetActorLocation(FindActor<AActor>(Server, ActorName)->GetActorLocation() + FVector(0, 1000, 100));
		Advance(2);
		return Client;
	}

	/** Mines as a tool does in one cycle. */
	static void Strike(AKRResourceNode* Node, AKRCharacterPlayer* Miner) { Node->ExtractResourceAndGiveToPlayer(Miner, Node->GetNumResourcesPerExtract()); }

	static int32 CountLeft(const AKRResourceNode* Node) { return FCString::Atoi(*Node->GetResoucesLeftText().ToString()); }

	/** Returns the number of items that all emitters of a node radiate for. */
	static int32 CountRadiating(const AKRResourceNode* Node)
	{
		int32 Count = 0;
		if (const FRadioactiveSource* const Source = AKRRadioactivitySubsystem::Get(Node)->FindSource(Node))
		{
			for (const FRadioactiveEmitter& Emitter : Source->Emitters)
			{
				Count += Emitter.Amount;
			}
		}
		return Count;
	}

	/** Returns the actor that a player sees who looks straight down at a place. */
	static AActor* LookDownAt(UWorld* World, const FVector& Place)
	{
		FHitResult Hit;
		World->LineTraceSingleByChannel(Hit, Place + FVector(0, 0, 500), Place - FVector(0, 0, 500), ECC_Visibility);
		return Hit.GetActor();
	}
};
