/*
 * Runs the native part of a script event, then may disturb the world by one of seven random acts.
 * The answers with parameters all end in Answer, which reads the event and its arguments from the
 * top frame of the script stack, so it has to be called from script. One random stream and one
 * flag serve the whole process. Begin sets both, and before it no random number is drawn.
 */
#include "RudeAnswers.h"

#include "Buildables/KRBuildable.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "EngineUtils.h"
#include "GameFramework/Controller.h"
#include "GameFramework/Info.h"
#include "GameFramework/PlayerController.h"
#include "HAL/ThreadingBase.h"
#include "Hologram/KRHologram.h"
#include "Inventory/KRInventoryComponent.h"
#include "Math/RandomStream.h"
#include "UI/KRHUD.h"
#include "UI/KRInteractWidget.h"
#include "UObject/Script.h"
#include "UObject/Stack.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(RudeAnswers)

namespace
{
	bool bHasBegun = false;
	FRandomStream Random;

	/** Returns true often for an event that is seldom called, and ever more seldom for one that is called all the time. */
	bool IsTimeToBeRude(FName Event)
	{
		// The chance is 1/2 for the first four calls of a name, 1/3 for the next four, and 1/12 at
		// the 41st, as 40 / 4 adds 10 to the 2. Events of the same name in different classes share
		// a count.
		static TMap<FName, int32> NumCalls;
		return Random.FRand() < 1.f / (2 + NumCalls.FindOrAdd(Event)++ / 4);
	}

	// Spares what a session rests on: infos, such as the game mode and the player states, and also
	// controllers, players and the HUD. Null is allowed, and gives false.
	bool MayGo(const AActor* Actor)
	{
		return IsValid(Actor) && !Actor->IsTemplate() && !Actor->IsA<AInfo>() && !Actor->IsA<AController>() && !Actor->IsA<AKRCharacterPlayer>()
			&& !Actor->IsA<AHUD>();
	}

	void DestroyAnother(const AActor& Actor)
	{
		TArray<AActor*> Others;
		// Collects them before the pick, which needs their number, and so destroys nothing during
		// the iteration.
		for (TActorIterator<AActor> It(Actor.GetWorld(), Actor.GetClass()); It; ++It)
		{
			Others.Add(*It);
		}
		if (AActor* const Other = Others.IsEmpty() ? nullptr : Others[Random.RandHelper(Others.Num())]; MayGo(Other))
		{
			Other->Destroy();
		}
	}

	void ChangeInventories(const AActor& Actor)
	{
		for (UKRInventoryComponent* const Inventory : TInlineComponentArray<UKRInventoryComponent*>(&Actor))
		{
			const int32 Slot = Inventory->GetFirstIndexWithItem();
			// An inventory without items draws no random number here and goes straight to Empty.
			if (Slot != INDEX_NONE && Random.RandHelper(2) == 0)
			{
				Inventory->AddStack(FInventoryStack(5, Inventory->GetStackFromIndex(Slot).Item.ItemClass), true);
			}
			else
			{
				Inventory->Empty();
			}
		}
	}

	void SpawnAnother(const AActor& Actor)
	{
		if (MayGo(&Actor) && !Actor.IsA<AKRHologram>())
		{
			Actor.GetWorld()->SpawnActor(Actor.GetClass(), &Actor.GetActorTransform());
		}
	}

	/** Asks for another start of the map while it opens, but only once. */
	void Travel(const AActor& Actor)
	{
		static bool bHasTravelled = false;
		UWorld* const World = Actor.GetWorld();
		if (!bHasTravelled && !World->HasBegunPlay() && World->GetAuthGameMode())
		{
			// A refused request leaves the flag unset, so a later event may ask again.
			bHasTravelled = World->ServerTravel(TEXT("?restart"));
		}
	}

	void OpenWindow(AActor& Actor)
	{
		const APlayerController* const Player = Actor.GetWorld()->GetFirstPlayerController();
		// On a server the first player may be a remote one, whose HUD is not here.
		if (AKRHUD* const HUD = Player && Player->IsLocalController() ? Cast<AKRHUD>(Player->GetHUD()) : nullptr)
		{
			HUD->OpenInteractUI(UKRInteractWidget::StaticClass(), &Actor);
		}
	}
}

void URudeAnswers::Begin(int32 Seed)
{
	Random.Initialize(Seed);
	bHasBegun = true;
}

void URudeAnswers::Answer(UObject* Self)
{
	constexpr int32 MaxDepth = 3;
	const TConstArrayView<const FFrame*> Stack = FBlueprintContextTracker::Get().GetCurrentScriptStack();
	const FFrame& Call = *Stack.Last();
	// This comes before all checks, so templates and events before Begin keep their native
	// behaviour too.
	if (const UFunction* const Native = Call.Node->GetSuperFunction(); Native && Native->HasBody())
	{
		Native->Invoke(Self, Call.Locals);
	}
	AActor* const Actor = Self->IsA<AActor>() ? static_cast<AActor*>(Self) : Self->GetTypedOuter<AActor>();
	// The random stream and the actors may be used only on the game thread.
	const bool bIsInPlay = bHasBegun && IsInGameThread() && !IsInParallelGameThread() && IsValid(Actor) && !Actor->IsTemplate() && Actor->GetWorld();
	if (!bIsInPlay || !IsTimeToBeRude(Call.Node->GetFName()))
	{
		return;
	}
	switch (Random.RandHelper(7))
	{
	case 0:
		if (MayGo(Actor))
		{
			Actor->Destroy();
		}
		break;
	case 1: DestroyAnother(*Actor); break;
	case 2:
		// The repeated event comes back to Answer with one more frame on the stack, so the limit
		// ends the recursion.
		if (Stack.Num() < MaxDepth)
		{
			Self->ProcessEvent(Call.Node, Call.Locals);
		}
		break;
	case 3: ChangeInventories(*Actor); break;
	case 4: OpenWindow(*Actor); break;
	case 5:
		if (Stack.Num() < MaxDepth)
		{
			SpawnAnother(*Actor);
		}
		break;
	default: Travel(*Actor);
	}
}

void URudeAnswers::AnswerBool(UObject* Self, bool Value) { Answer(Self); }
void URudeAnswers::AnswerFloat(UObject* Self, float Value) { Answer(Self); }
void URudeAnswers::AnswerInt(UObject* Self, int32 Value) { Answer(Self); }
void URudeAnswers::AnswerVector(UObject* Self, FVector Value) { Answer(Self); }
void URudeAnswers::AnswerHit(UObject* Self, const FHitResult& Hit) { Answer(Self); }
void URudeAnswers::AnswerActor(UObject* Self, AActor* Actor) { Answer(Self); }
void URudeAnswers::AnswerBuilding(UObject* Self, AKRBuildable* Building) { Answer(Self); }
void URudeAnswers::AnswerPlayer(UObject* Self, AKRCharacterPlayer* Player) { Answer(Self); }
void URudeAnswers::AnswerHitCharacter(UObject* Self, AKRCharacterBase* Character, const FHitResult& Hit) { Answer(Self); }
