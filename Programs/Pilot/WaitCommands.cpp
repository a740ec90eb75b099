/*
 * Builds the table of wait commands and the functions that decide whether each wait is over. A
 * function takes the pilot and the parsed arguments and returns an obstacle: an empty one means
 * that the condition holds, a text says what still stands in the way. Most functions only look at
 * the world and keep no state, so they can be asked again and again until they succeed or the
 * patience in their table entry runs out. Pause and AwaitObjective instead add steps to the pilot,
 * and the waiting happens there.
 */
#include "Buildables/KRBuildablePortal.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRHealthComponent.h"
#include "Commands.h"
#include "EngineUtils.h"
#include "FactoryReport.h"
#include "Inventory/KRInventoryComponent.h"
#include "Player/KRChatManager.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerHotbar.h"
#include "PlayerReports.h"
#include "Progression/KROnboardingStep.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeShortcut.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRTutorialIntroManager.h"
#include "WheeledVehicles/KRWheeledVehicle.h"

namespace
{
	/** For how many seconds the pilot waits for the world, and for what another player or the ship may take long over. */
	constexpr double Patience = 60.0;
	// Serves table entries below and also the step that AwaitObjective adds itself, so a change
	// here reaches both.
	constexpr double LongPatience = 900.0;

	FObstacle Pause(FPilot& Pilot, const FArguments& Arguments)
	{
		// The command succeeds at once; the added step does the waiting. Numbers[0] must exist,
		// which the SECONDS in the usage text asks for.
		Pilot.ThenPause(Arguments.Numbers[0]);
		return {};
	}

	/** Adds a step that waits for an objective. Fails at once if there is none of this title, or if it is over. */
	FObstacle AwaitObjective(FPilot& Pilot, const FArguments& Arguments)
	{
		const auto FindCurrent = [&Pilot]
		{
			const AKRTutorialIntroManager* const Tutorial = AKRTutorialIntroManager::Get(&Pilot.GetWorld());
			// Without a tutorial manager there is no current step, which callers treat as "nothing
			// reached yet" rather than as a failure.
			return Tutorial ? Tutorial->GetCurrentOnboardingStep() : nullptr;
		};
		const auto Describe = [](const UKROnboardingStep* Step)
		{ return FString::Printf(TEXT("The objective is '%s'."), Step ? *Step->Title.ToString() : TEXT("")); };
		const TArray<UKROnboardingStep*> All = UKROnboardingStep::GetAllOnboardingStepAssets();
		// The result points into the array and is null if no title matches. FString's == ignores
		// case, so 'build a base' finds 'Build a Base'; the same holds for the name comparisons
		// further down.
		UKROnboardingStep* const* const Awaited = All.FindByPredicate([&](const UKROnboardingStep* Each) { return Each->Title.ToString() == Arguments.Text; });
		if (!Awaited)
		{
			return TEXT("There is no such objective. ") + Describe(FindCurrent());
		}
		// Runs after this function has returned, so it holds copies of both lambdas and of the
		// step pointer. Capturing Awaited itself would leave it pointing into the array All, which
		// is gone by then.
		const auto IsCurrent = [FindCurrent, Describe, Step = *Awaited] { return Unless(FindCurrent() == Step, Describe(FindCurrent())); };
		// The long wait belongs to this step, not to the command, whose entry has NoPatience.
		// Trying the command again would add another such step each time.
		Pilot.Then(IsCurrent, LongPatience);
		// Steps are ordered by <. If the second step is awaited and the fifth is current, the
		// awaited one is over. If it is current or still to come, or if there is no current step,
		// the command succeeds and the added step waits.
		return Unless(!FindCurrent() || !(**Awaited < *FindCurrent()), TEXT("It is over. ") + Describe(FindCurrent()));
	}

	FObstacle IsCarrying(FPilot& Pilot, const FArguments& Arguments)
	{
		return Unless(CountItems(*Pilot.GetCharacter().GetInventory(), Arguments.Text) >= Arguments.GetCount(), DescribeBelongings(Pilot.GetCharacter()));
	}

	// Demands the exact number: with 3 asked for, both 2 and 4 are obstacles. The waits for items,
	// working and resting machines accept a surplus.
	FObstacle HasCount(int32 Count, const FArguments& Arguments)
	{
		return Unless(Count == Arguments.GetCount(), FString::Printf(TEXT("There are %d."), Count));
	}

	FObstacle AreStanding(FPilot& Pilot, const FArguments& Arguments) { return HasCount(CountBuildings(Pilot.GetWorld(), Arguments.Text), Arguments); }

	FObstacle AreWorking(FPilot& Pilot, const FArguments& Arguments)
	{
		return Unless(CountWorkingMachines(Pilot.GetWorld(), Arguments.Text) >= Arguments.GetCount(), DescribeFactory(Pilot.GetWorld()));
	}

	FObstacle AreResting(FPilot& Pilot, const FArguments& Arguments)
	{
		// Resting is whatever stands but does not work: of 5 buildings with 2 working, 3 rest, so
		// a wait for up to 3 succeeds. Both counts must go by the same name for the difference to
		// make sense.
		const int32 Count = CountBuildings(Pilot.GetWorld(), Arguments.Text) - CountWorkingMachines(Pilot.GetWorld(), Arguments.Text);
		return Unless(Count >= Arguments.GetCount(), DescribeFactory(Pilot.GetWorld()));
	}

	FObstacle IsGateWarm(FPilot& Pilot, const FArguments& Arguments)
	{
		for (TActorIterator<AKRBuildablePortal> It(&Pilot.GetWorld()); It; ++It)
		{
			// One warm gate of the name is enough; others of the same name may still be cold.
			if (It->IsHeatUpComplete() && GetThingName(*It) == Arguments.Text)
			{
				return {};
			}
		}
		return FString::Printf(TEXT("No %s is warm. It needs power, fuel and a link."), *Arguments.Text);
	}

	FObstacle IsNear(FPilot& Pilot, const FArguments& Arguments)
	{
		// In centimetres, as are all distances in the engine.
		constexpr double Near = 200.0;
		const FVector Way = Arguments.GetPlace() - Pilot.GetCharacter().GetNavAgentLocation(); // From his feet.
		// With only X and Y, height is ignored: a player 300 above the place counts as near. With
		// Z given, the same 300 exceeds 200 and he does not.
		return Unless((Arguments.Numbers.Num() > 2 ? Way.Size() : Way.Size2D()) <= Near, DescribeView(Pilot.GetCharacter()));
	}

	FObstacle IsThingNear(FPilot& Pilot, const FArguments& Arguments)
	{
		constexpr double Near = 1000.0;
		const FVector Place = Arguments.GetPlace();
		for (TActorIterator<AActor> It(&Pilot.GetWorld()); It; ++It)
		{
			// Height plays no part here. The distance is tested first, so that names are looked up
			// just for the actors close by, since the loop visits every actor in the world.
			if (FVector::Dist2D(It->GetActorLocation(), Place) <= Near && GetThingName(*It) == Arguments.Text)
			{
				return {};
			}
		}
		return FString::Printf(TEXT("No %s is there."), *Arguments.Text);
	}

	FObstacle IsDriving(FPilot& Pilot, const FArguments& Arguments)
	{
		return Unless(GetThingName(Pilot.GetCharacter().GetDrivenVehicle()) == Arguments.Text, TEXT("He does not. ") + DescribeView(Pilot.GetCharacter()));
	}

	FObstacle HasRecordedPath(FPilot& Pilot, const FArguments&)
	{
		// The cast gives null both on foot and in a vehicle of another kind, so these cases end in
		// the same obstacle as an incomplete path.
		const AKRWheeledVehicle* const Truck = Cast<AKRWheeledVehicle>(Pilot.GetCharacter().GetDrivenVehicle());
		return Unless(Truck && Truck->CanSavePath(), TEXT("The player drives no truck with a complete path."));
	}

	FObstacle IsLookingAt(FPilot& Pilot, const FArguments& Arguments)
	{
		return Unless(GetThingName(FindTarget(Pilot.GetCharacter())) == Arguments.Text, DescribeView(Pilot.GetCharacter()));
	}

	FObstacle IsPainted(FPilot& Pilot, const FArguments& Arguments)
	{
		AKRBuildable* const Target = Cast<AKRBuildable>(FindTarget(Pilot.GetCharacter()));
		// A null class matches nothing, so a part of the paint that is not set is passed over
		// before its name is asked for.
		const auto IsAwaited = [&Arguments](UClass* Paint) { return Paint && UKRItemDescriptor::GetItemName(Paint).ToString() == Arguments.Text; };
		const FFactoryCustomizationData Paint = Target ? Target->GetCustomizationData_Native() : FFactoryCustomizationData();
		// One match among swatch, pattern and skin suffices.
		return Unless(IsAwaited(Paint.SwatchDesc) || IsAwaited(Paint.PatternDesc) || IsAwaited(Paint.SkinDesc), DescribeView(Pilot.GetCharacter()));
	}

	FObstacle IsInHotbar(FPilot& Pilot, const FArguments& Arguments)
	{
		const UKRPlayerHotbar* const Hotbar = Pilot.GetController().GetActiveHotbar();
		// Slots are counted from 1 in the command but from 0 in the hotbar, so slot 1 is index 0.
		// An empty slot or a shortcut that is not for a recipe gives null and counts as not
		// holding it.
		const UKRRecipeShortcut* const Shortcut = Hotbar ? Cast<UKRRecipeShortcut>(Hotbar->GetShortcutAtIndex(Arguments.GetCount() - 1)) : nullptr;
		const bool bIsThere = Shortcut && Shortcut->GetRecipe() && UKRRecipe::GetRecipeName(Shortcut->GetRecipe()).ToString() == Arguments.Text;
		// The explicit FString gives both branches of the conditional the same type.
		return Unless(bIsThere, Hotbar ? TEXT("The hotbar holds: ") + Hotbar->DescribeShortcuts() : FString(TEXT("The player has no hotbar.")));
	}

	FObstacle IsAlive(FPilot& Pilot, const FArguments&)
	{
		// Both are needed: being alive does not count while the controller is still respawning.
		// IsDead looks at the character alone, so it is not the exact opposite.
		return Unless(Pilot.GetCharacter().IsAliveAndWell() && !Pilot.GetController().IsRespawning(), TEXT("The player is dead, or still respawning."));
	}

	FObstacle HasHealth(FPilot& Pilot, const FArguments& Arguments)
	{
		const float Health = Pilot.GetCharacter().GetHealthComponent()->GetCurrentHealth();
		// Rounded down so that the text agrees with the test: at 79.6 a wait for 80 goes on, and
		// the message says 79, not 80.
		return Unless(Health >= Arguments.GetCount(), FString::Printf(TEXT("The player's health is %d."), FMath::FloorToInt32(Health)));
	}

	FObstacle IsDead(FPilot& Pilot, const FArguments&) { return Unless(!Pilot.GetCharacter().IsAliveAndWell(), TEXT("The player is alive.")); }

	FObstacle IsShipBack(FPilot& Pilot, const FArguments&)
	{
		const AKRSchematicManager* const Schematics = AKRSchematicManager::Get(&Pilot.GetWorld());
		// A missing schematic manager counts as the ship being away, so the wait simply continues.
		return Unless(Schematics && Schematics->IsShipAtTradingPost(), TEXT("The ship is away."));
	}

	FObstacle HasHeard(FPilot& Pilot, const FArguments& Arguments)
	{
		TArray<FChatMessageStruct> Messages;
		if (const AKRChatManager* const Chat = AKRChatManager::Get(&Pilot.GetWorld()))
		{
			// Without a chat manager the list stays empty, and nothing has been heard.
			Chat->GetReceivedChatMessages(Messages);
		}
		// The whole message must match, not a part of it. Neither sender nor time is looked at, so
		// a message received before the wait began ends it at once.
		const auto IsAwaited = [&Arguments](const FChatMessageStruct& Message) { return Message.MessageString == Arguments.Text; };
		return Unless(Messages.ContainsByPredicate(IsAwaited), TEXT("Nobody has said it."));
	}
}

TArray<FCommand> MakeWaitCommands()
{
	// The fourth value is the patience; entries without it leave that to FCommand. The last entry
	// returns a text whatever it is given, so it can never succeed.
	return {
		{ TEXT("wait SECONDS"), TEXT("lets time pass"), &Pause },
		{ TEXT("wait until objective TITLE"), TEXT("waits for a step of the onboarding"), &AwaitObjective, NoPatience },
		{ TEXT("wait until carrying N ITEM"), TEXT("waits until the inventory holds at least so many"), &IsCarrying, Patience },
		{ TEXT("wait until standing N BUILDING"), TEXT("waits until there are exactly so many buildings of this name"), &AreStanding, Patience },
		{ TEXT("wait until working N BUILDING"), TEXT("waits until at least so many buildings of this name produce, or give light"), &AreWorking, Patience },
		{ TEXT("wait until resting N BUILDING"), TEXT("waits until at least so many buildings of this name neither produce nor give light"), &AreResting,
			Patience },
		{ TEXT("wait until warm GATE"), TEXT("waits until a gate of this name has warmed up, so that he can go through"), &IsGateWarm, Patience },
		{ TEXT("wait until near X Y"), TEXT("waits until the player is within two metres of a place"), &IsNear },
		{ TEXT("wait until near X Y Z"), TEXT("waits until his feet are within two metres of a point, such as one on an upper floor"), &IsNear },
		{ TEXT("wait until at X Y NAME"), TEXT("waits until a thing of this name, such as a vehicle, is within ten metres of a place"), &IsThingNear,
			LongPatience },
		{ TEXT("wait until driving VEHICLE"), TEXT("waits until he sits at the controls of a vehicle of this name"), &IsDriving },
		{ TEXT("wait until path is recorded"), TEXT("waits until the path of the truck has closed into a loop"), &HasRecordedPath },
		{ TEXT("wait until looking at NAME"), TEXT("waits until he has a thing of this name within reach in view"), &IsLookingAt },
		{ TEXT("wait until painted PAINT"), TEXT("waits until the building that he looks at has a colour, a pattern or a skin"), &IsPainted },
		{ TEXT("wait until slot N holds RECIPE"), TEXT("waits until a slot of the hotbar holds a building"), &IsInHotbar },
		{ TEXT("wait until alive"), TEXT("waits until he has been revived or has respawned"), &IsAlive, LongPatience },
		{ TEXT("wait until health N"), TEXT("waits until he has at least so much health, of 100"), &HasHealth },
		{ TEXT("wait until dead"), TEXT("waits until he has died"), &IsDead, Patience },
		{ TEXT("wait until ship is back"), TEXT("waits until the next milestone can be launched"), &IsShipBack, LongPatience },
		{ TEXT("wait until heard TEXT"), TEXT("waits until somebody has said this in the chat"), &HasHeard, LongPatience },
		{ TEXT("wait WHAT"), TEXT("fails; 'help wait until' lists the conditions"),
			[](FPilot&, const FArguments&) { return FObstacle(TEXT("'help wait until' lists the conditions.")); }, NoPatience },
	};
}
