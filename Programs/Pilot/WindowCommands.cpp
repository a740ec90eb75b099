/*
 * Carries out typed lines such as 'put 20 ITEM' at the window that a player has open.
 * MakeWindowCommands pairs each pattern with a function that checks what is open, asks for a
 * change, and adds steps with Pilot.Then that wait until the change shows. Functions and steps
 * answer with an obstacle, a text that is empty on success; a step that meets one is tried again
 * until its patience ends, and the text then tells why. Nothing is remembered between lines:
 * FindOpen looks up the open thing anew, and the lambdas carry what a later step needs.
 */
#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRBuildableCalendar.h"
#include "Buildables/KRBuildableCircuitSwitch.h"
#include "Buildables/KRBuildableHubTerminal.h"
#include "Buildables/KRBuildableManufacturer.h"
#include "Buildables/KRBuildablePipeReservoir.h"
#include "Buildables/KRBuildableResearchStation.h"
#include "Buildables/KRBuildableResourceSink.h"
#include "Buildables/KRBuildableResourceSinkShop.h"
#include "Buildables/KRBuildableSpaceElevator.h"
#include "Buildables/KRRestroom.h"
#include "CalendarCalls.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRUseState.h"
#include "Contents.h"
#include "Equipment/KREquipment.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "Inventory/KRInventoryLibrary.h"
#include "Inventory/KRWorkBench.h"
#include "InventoryCalls.h"
#include "Offers.h"
#include "Player/KRPlayerController.h"
#include "PlayerReports.h"
#include "Progression/KRHardDrive.h"
#include "Progression/KRHardDriveSettings.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"
#include "Progression/KRResearchManager.h"
#include "Progression/KRResearchTree.h"
#include "Progression/KRResourceSinkSubsystem.h"
#include "Progression/KRSchematicManager.h"
#include "ProgressionCalls.h"
#include "Resources/KREquipmentDescriptor.h"
#include "Resources/KRItemDescriptor.h"
#include "UI/KRGameUI.h"
#include "UI/KRPopupWidget.h"
#include "Windows.h"
#include "World/KRDropPod.h"

namespace
{
	/** For how many seconds the pilot waits until machines and pipes have filled something. */
	constexpr double LongPatience = 300.0;

	/** Opens what the player looks at. The build gun takes the use key, so he first puts it away. */
	FObstacle Open(FPilot& Pilot, const FArguments& Arguments)
	{
		// Putting the gun away takes until a later frame, so the rest cannot go on now. One step
		// waits until the gun is gone, and the next calls Open again, which then gets past this
		// test and looks up the usable actor afresh.
		if (Pilot.GetCharacter().UnequipBuildGun())
		{
			Pilot.Then([&Pilot] { return Unless(!Pilot.GetCharacter().IsBuildGunEquipped(), NoAnswer); });
			Pilot.Then([&Pilot, Arguments] { return Open(Pilot, Arguments); });
			return {};
		}
		// The pointer is weak because the last step below still uses it frames later, when the
		// thing may have been dismantled.
		const TWeakObjectPtr<AActor> Thing = Pilot.GetCharacter().GetBestUsableActor();
		if (!Thing.IsValid() || !FindCalls(Pilot))
		{
			return Thing.IsValid() ? NoCalls : DescribeView(Pilot.GetCharacter()) + TEXT(" ") + DescribeSurroundings(Pilot.GetCharacter());
		}
		const FString Hint = Pilot.GetCharacter().GetCachedLookAtDescription().ToString();
		if (!UWindowCalls::HasWindow(Thing.Get()))
		{
			const FString Answer = DescribeView(Pilot.GetCharacter()) + TEXT(" That has no window.")
				+ (Hint.IsEmpty() ? FString() : TEXT(" ") + Hint + TEXT("."));
			// Returned from here, the text would be subject to the patience of 'open' itself and
			// would be tried again for that long. As a step with NoPatience, it ends the line at
			// once.
			Pilot.Then([Answer] { return Answer; }, NoPatience); // Waiting would not help.
			return {};
		}
		// Unlike the missing window above, this is returned as an ordinary obstacle, because a use
		// state can change while the player waits.
		if (!UKRUseState::CanUseInState(Pilot.GetCharacter().GetCachedUseState().State))
		{
			return Hint + TEXT(".");
		}
		// Naming the other user tells more than NoAnswer would after a long wait. The player
		// himself is left out of the test, since he may have the thing open already.
		if (AKRCharacterPlayer* const User = UWindowCalls::FindOnlyUser(Thing.Get()); User && User != &Pilot.GetCharacter())
		{
			return GetThingName(User) + TEXT(" is using it.");
		}
		// The server refuses if the call arrives before the player's last turn, as after a gap in the line. So he asks again.
		FindCalls(Pilot)->Server_BeginUse(Thing.Get());
		// TimeOfCall counts in the time of this step and starts at 0, the moment of the call
		// above. If nothing has opened by 2.0 seconds, the call goes out again, say in the frame
		// at 2.03, and the next one follows from 4.03 on. The lambda is mutable because it keeps
		// this time between its runs.
		Pilot.Then(
			[&Pilot, Thing, TimeOfCall = 0.0]() mutable
			{
				constexpr double TimeToAnswer = 2.0;
				// Some other open window does not count: it has to be the very thing that the
				// player looked at when the line began.
				const bool bIsOpen = Thing.IsValid() && FindOpen<AActor>(Pilot) == Thing.Get();
				if (!bIsOpen && Thing.IsValid() && Pilot.GetStepTime() - TimeOfCall >= TimeToAnswer)
				{
					TimeOfCall = Pilot.GetStepTime();
					FindCalls(Pilot)->Server_BeginUse(Thing.Get());
				}
				return Unless(bIsOpen, NoAnswer);
			});
		return {};
	}

	FObstacle Close(FPilot& Pilot, const FArguments&)
	{
		if (UKRGameUI* const GameUI = Pilot.GetController().GetGameUI())
		{
			// The popup gets its own escape first, so that it ends as if the player had dismissed
			// it. PopAllWidgets then takes away what is left, and the pause menu ends through
			// ResumeGame, which also lets the game go on.
			if (UKRPopupWidget* const Popup = GameUI->GetPopup())
			{
				Popup->OnEscapePressed();
			}
			GameUI->PopAllWidgets();
			if (GameUI->IsPauseMenuOpen())
			{
				GameUI->ResumeGame();
			}
		}
		// Taking the widgets away does not prove that the player has stopped using the thing. If
		// it still counts as open, he asks the server to end the use and waits for that; otherwise
		// nothing is left to wait for.
		if (FindOpen<AActor>(Pilot))
		{
			FindCalls(Pilot)->Server_EndUse();
			Pilot.Then([&Pilot] { return Unless(!FindOpen<AActor>(Pilot), NoAnswer); });
		}
		return {};
	}

	/** Lists what there is to choose. It never fails, so that a player can ask before he knows what he has open. */
	FObstacle ListOffers(FPilot& Pilot, const FArguments&)
	{
		const FString Offers = DescribeOffers(Pilot);
		const TCHAR* const Reason = FindOpen<AActor>(Pilot)
			? TEXT("What is open offers nothing.")
			: TEXT("Nothing is open, and the build gun is not out. 'open' opens what the player looks at, and 'press B' takes out the build gun.");
		Pilot.Print(Offers.IsEmpty() ? FString(Reason) : Offers);
		return {};
	}

	FObstacle ReportContents(FPilot& Pilot, const FArguments&)
	{
		AActor* const Thing = FindOpen<AActor>(Pilot);
		if (Thing)
		{
			Pilot.Print(DescribeContents(*Thing));
		}
		return Unless(Thing, TEXT("Nothing is open."));
	}

	// --- Stacks ---

	FObstacle IsHolding(FPilot& Pilot, const FArguments& Arguments)
	{
		// This runs again and again while 'wait until holding' lasts, so it may read but must not
		// change anything. A reservoir holds a fluid instead of stacks and is handled first. Its
		// fluid must have the wanted name, and the content is compared with its fraction, so 99.5
		// m³ are not enough for 100.
		AActor* const Thing = FindOpen<AActor>(Pilot);
		if (const AKRBuildablePipeReservoir* const Cistern = Cast<AKRBuildablePipeReservoir>(Thing))
		{
			const TSubclassOf<UKRItemDescriptor> Fluid = Cistern->GetFluidDescriptor();
			const bool bIsMeant = Fluid && UKRItemDescriptor::GetItemName(Fluid).ToString() == Arguments.Text;
			return Unless(
				bIsMeant && Cistern->GetFluidContent() >= Arguments.GetCount(), FString::Printf(TEXT("It holds %.1f m³."), Cistern->GetFluidContent()));
		}
		const UKRInventoryComponent* const Input = FindInput(Thing);
		const UKRInventoryComponent* const Output = FindOutput(Thing);
		int32 Count = Input ? CountItems(*Input, Arguments.Text) : 0;
		// One inventory may serve as both input and output, and then it counts once: 40 items in
		// it make 40, not 80. Two separate ones add up, so 40 and 10 make 50.
		Count += Output && Output != Input ? CountItems(*Output, Arguments.Text) : 0;
		return Unless(Count >= Arguments.GetCount(), Thing ? FString::Printf(TEXT("It holds %d."), Count) : FString(TEXT("Nothing is open.")));
	}

	/** Moves the stacks of an item, all stacks for an empty name, or a single one, and waits until the player's inventory shows a change. */
	FObstacle MoveStacks(
		FPilot& Pilot, UKRInventoryComponent* Source, UKRInventoryComponent* Destination, const FString& ItemName, int32 SingleIndex = INDEX_NONE)
	{
		// Callers pass on what they found without testing it, so a null inventory on either side
		// ends here. Both cases share this test, and the text tells them apart.
		if (!Source || !Destination || !FindCalls(Pilot))
		{
			return FindCalls(Pilot) ? TEXT("Nothing with such an inventory is open.") : NoCalls;
		}
		bool bHasAsked = false;
		const AKRBuildableCalendar* const Calendar = Cast<AKRBuildableCalendar>(Source->GetOwner());
		for (int32 Index = 0; Index < Source->GetSizeLinear(); ++Index)
		{
			const FInventoryStack& Stack = Source->GetStackFromIndex(Index);
			// Slots count from 0 but days from 1, so slot 4 is day 5. Slots of days that are still
			// closed are passed over, even when they hold the wanted item. With a SingleIndex, one
			// slot at most can pass.
			const bool bIsMeant = (SingleIndex == INDEX_NONE || SingleIndex == Index) && (!Calendar || Calendar->IsSlotOpened(Index + 1));
			if (bIsMeant && Stack.HasItems() && (ItemName.IsEmpty() || UKRItemDescriptor::GetItemName(Stack.Item.ItemClass).ToString() == ItemName))
			{
				// INDEX_NONE names no slot in the destination. One request goes out for each stack
				// that fits the description, so a line can move several.
				FindCalls(Pilot)->Server_MoveStack(Source, Index, Destination, INDEX_NONE);
				bHasAsked = true;
			}
		}
		// If the destination is the tank of its owner, the refusal also tells which fuels it
		// takes, since a wrong fuel is a likely reason. For other inventories, DescribeFuels gets
		// null.
		const FString Refusal = NoAnswer + DescribeFuels(Destination == FindTank(Destination->GetOwner()) ? Destination->GetOwner() : nullptr);
		// Success shows in the text that describes the player's belongings: as soon as it differs
		// from Before, the step is done. This works for both directions, since the player's own
		// items change whether he gives or takes. It does not tell whether all that was asked for
		// has moved.
		Pilot.Then(
			[&Pilot, Refusal, Destination = TWeakObjectPtr<UKRInventoryComponent>(Destination), Before = DescribeBelongings(Pilot.GetCharacter())]
			{
				// A full destination is looked up at the time of the failure, not when the line
				// began, and its contents are listed so that the player sees what takes up the
				// room.
				const bool bIsFull = Destination.IsValid() && Destination->FindEmptyIndex() == INDEX_NONE;
				return Unless(DescribeBelongings(Pilot.GetCharacter()) != Before,
					bIsFull ? FString::Printf(TEXT("There is no room for it beside %s."), *DescribeInventory(Destination.Get())) : Refusal);
			});
		// Without a request there is nothing to wait for, so the function reports at once what the
		// source does hold. For a calendar, it speaks of open days instead, because an item behind
		// a closed day was passed over on purpose.
		return Unless(bHasAsked,
			Calendar ? FString(TEXT("No day that is open holds anything of it."))
					 : TEXT("There is no such stack, only: ") + DescribeInventory(Source) + TEXT("."));
	}

	/** Adds a step that goes through the tools in the player's arms until he holds the one of this name. */
	void ThenHold(FPilot& Pilot, const FString& ItemName)
	{
		// The lambda runs in each frame of its step and sets the key anew each time, so that a
		// press also ends by itself.
		const auto GoOn = [&Pilot, ItemName]
		{
			constexpr double FirstPress = 0.5, TimeToAnswer = 2.0, LengthOfPress = 0.1;
			const UKRInventoryComponentEquipment& Arms = *Pilot.GetCharacter().GetEquipmentSlot(EEquipmentSlot::ES_ARMS);
			FInventoryStack Held;
			const bool bIsHeld = Arms.GetStackFromIndex(Arms.GetActiveIndex(), Held) && Held.HasItems()
				&& UKRItemDescriptor::GetItemName(Held.Item.ItemClass).ToString() == ItemName;
			// Each press goes one tool on, so the next one has to wait for the server's answer to the last.
			const double Phase = FMath::Fmod(Pilot.GetStepTime(), TimeToAnswer) - FirstPress;
			// The phase repeats every 2 seconds and is shifted by 0.5, so Q is down from 0.5 to
			// 0.6, from 2.5 to 2.6 and so on. At 2.55 the remainder is 0.55 and the phase 0.05,
			// which is within the press. The first half second lets an item that was just moved
			// arrive in its slot. Once the wanted tool is held, the key goes up whatever the phase
			// is.
			Pilot.SetKeyDown(EKeys::Q, !bIsHeld && Phase >= 0.0 && Phase < LengthOfPress);
			// The tool itself may arrive later than the item in its slot.
			return Unless(bIsHeld && Arms.GetEquipmentInSlot(), TEXT("The player holds another tool."));
		};
		Pilot.Then(GoOn);
	}

	// Moves the item from the player's inventory into the slot that its equipment class asks for,
	// and, for the arms, then turns to it with ThenHold. An item that is already in the arms skips
	// the move, so the same line also changes between tools that he carries there.
	FObstacle Equip(FPilot& Pilot, const FArguments& Arguments)
	{
		if (const FObstacle Obstacle = CheckInventoryWindow(Pilot); !Obstacle.IsEmpty())
		{
			return Obstacle;
		}
		const AKRCharacterPlayer& Character = Pilot.GetCharacter();
		TArray<FInventoryStack> Stacks;
		Character.GetInventory()->GetInventoryStacks(Stacks);
		// FString compares without regard to case, so a name typed in small letters is found as
		// well. Gear points into Stacks, which must therefore outlive its uses below.
		const FInventoryStack* const Gear = Stacks.FindByPredicate(
			[&](const FInventoryStack& Each) { return UKRItemDescriptor::GetItemName(Each.Item.ItemClass).ToString() == Arguments.Text; });
		const bool bIsGear = Gear && Gear->Item.ItemClass->IsChildOf<UKREquipmentDescriptor>();
		// If the item is no equipment or not in the inventory, the arms are assumed. That is what
		// makes the next test find a tool that is already there.
		const EEquipmentSlot Slot = bIsGear ? AKREquipment::GetEquipmentSlot(UKREquipmentDescriptor::GetEquipmentClass(Gear->Item.ItemClass))
											: EEquipmentSlot::ES_ARMS;
		UKRInventoryComponent* const Destination = Character.GetEquipmentSlot(Slot);
		const bool bIsInArms = !Gear && Destination && CountItems(*Destination, Arguments.Text) > 0;
		const FObstacle Obstacle = bIsInArms ? FObstacle() : MoveStacks(Pilot, Character.GetInventory(), Destination, Arguments.Text);
		// What is worn needs no choice, while the arms can hold several tools of which one is
		// active, so just this slot needs the step that presses Q.
		if (Slot == EEquipmentSlot::ES_ARMS)
		{
			ThenHold(Pilot, Arguments.Text);
		}
		return Obstacle;
	}

	FObstacle Unequip(FPilot& Pilot, const FArguments& Arguments)
	{
		const AKRCharacterPlayer& Character = Pilot.GetCharacter();
		UKRInventoryComponent* Source = nullptr;
		for (const EEquipmentSlot Slot :
			{ EEquipmentSlot::ES_ARMS, EEquipmentSlot::ES_BACK, EEquipmentSlot::ES_LEGS, EEquipmentSlot::ES_HEAD, EEquipmentSlot::ES_BODY })
		{
			UKRInventoryComponent* const Inventory = Character.GetEquipmentSlot(Slot);
			// The loop does not stop at the first match, so the last slot in the list that holds
			// the item wins: if it were both in the arms and on the body, the one on the body
			// would be taken off.
			Source = Inventory && CountItems(*Inventory, Arguments.Text) > 0 ? Inventory : Source;
		}
		return Source ? MoveStacks(Pilot, Source, Character.GetInventory(), Arguments.Text) : FObstacle(TEXT("The player neither holds nor wears it."));
	}

	FObstacle Put(FPilot& Pilot, const FArguments& Arguments)
	{
		return MoveStacks(Pilot, Pilot.GetCharacter().GetInventory(), FindInput(FindOpen<AActor>(Pilot)), Arguments.Text);
	}

	/** Splits so many items off the player's first stack that is large enough, and then moves them to the inventory that FindDestination returns. */
	FObstacle MoveSome(FPilot& Pilot, const FArguments& Arguments, UKRInventoryComponent* (*FindDestination)(const FPilot& Pilot))
	{
		// With bIsExact, a stack fits if it holds just the wanted number, otherwise if it holds
		// more. The arguments are copied into the lambda, because a later step calls it after this
		// function has returned.
		const auto FindStack = [&Pilot, Arguments](bool bIsExact)
		{
			const UKRInventoryComponent& Inventory = *Pilot.GetCharacter().GetInventory();
			for (int32 Index = 0; Index < Inventory.GetSizeLinear(); ++Index)
			{
				const FInventoryStack& Stack = Inventory.GetStackFromIndex(Index);
				const bool bFits = bIsExact ? Stack.NumItems == Arguments.GetCount() : Stack.NumItems > Arguments.GetCount();
				if (Stack.HasItems() && bFits && UKRItemDescriptor::GetItemName(Stack.Item.ItemClass).ToString() == Arguments.Text)
				{
					return Index;
				}
			}
			return int32(INDEX_NONE);
		};
		UInventoryCalls* const Calls = Pilot.GetController().GetRemoteCallObjectOfClass<UInventoryCalls>();
		const int32 Larger = FindStack(false);
		// A count of zero or less is refused here; otherwise a stack of 5 would count as larger
		// than 0 and be split for nothing. Several stacks are not added up: with two stacks of 30,
		// a wish for 50 fails, and the text lists what the player has.
		if (!Calls || Arguments.GetCount() <= 0 || (FindStack(true) == INDEX_NONE && Larger == INDEX_NONE))
		{
			return Calls ? TEXT("No stack holds so many. ") + DescribeBelongings(Pilot.GetCharacter()) : FObstacle(NoCalls);
		}
		// A stack of the exact size is used as it is. With stacks of 100 and 30, 'put 30 ITEM'
		// moves the second one, while 'put 50 ITEM' first splits the 100.
		if (FindStack(true) == INDEX_NONE)
		{
			Calls->Server_SplitStack(Larger, Arguments.GetCount());
		}
		// The split takes effect later and in a slot that is not known beforehand, so the step
		// searches anew until a stack of the exact size shows. If none comes, the likely reason is
		// that the new stack had no empty slot. FindDestination is also called here and not
		// earlier, so that it returns what is open at the time of the move.
		Pilot.Then(
			[&Pilot, FindStack, FindDestination]() -> FObstacle
			{
				const int32 Index = FindStack(true);
				// The empty name together with the index picks this one stack. By its name,
				// MoveStacks would also take the other stacks of the same item.
				return Index == INDEX_NONE ? FObstacle(TEXT("The player has no empty slot to split the stack."))
										   : MoveStacks(Pilot, Pilot.GetCharacter().GetInventory(), FindDestination(Pilot), FString(), Index);
			});
		return {};
	}

	FObstacle PutSome(FPilot& Pilot, const FArguments& Arguments)
	{
		return MoveSome(Pilot, Arguments, [](const FPilot& Each) { return FindInput(FindOpen<AActor>(Each)); });
	}

	/** Moves items to the slots from which the server uploads them one by one. */
	FObstacle Upload(FPilot& Pilot, const FArguments& Arguments)
	{
		// The lambda captures nothing, which lets it turn into the plain function pointer that
		// MoveSome takes.
		const auto GetSlots = [](const FPilot& Each) { return Each.GetCharacter().GetUploadInventory(); };
		if (const FObstacle Obstacle = CheckInventoryWindow(Pilot); !Obstacle.IsEmpty())
		{
			return Obstacle;
		}
		return GetSlots(Pilot)->GetSizeLinear() > 0 ? MoveSome(Pilot, Arguments, GetSlots) : TEXT("The player has no slot for uploads yet.");
	}

	FObstacle Refuel(FPilot& Pilot, const FArguments& Arguments)
	{
		return MoveStacks(Pilot, Pilot.GetCharacter().GetInventory(), FindTank(FindOpen<AActor>(Pilot)), Arguments.Text);
	}

	// The potential inventory holds the shards that raise what a machine can do. It is separate
	// from the inventories that FindInput and FindOutput return, so 'put' and 'take' are not the
	// lines for it. Without an open machine, the null goes on to MoveStacks, which reports it.
	FObstacle Insert(FPilot& Pilot, const FArguments& Arguments)
	{
		const AKRBuildableFactory* const Machine = FindOpen<AKRBuildableFactory>(Pilot);
		return MoveStacks(Pilot, Pilot.GetCharacter().GetInventory(), Machine ? Machine->GetPotentialInventory() : nullptr, Arguments.Text);
	}

	FObstacle Extract(FPilot& Pilot, const FArguments& Arguments)
	{
		const AKRBuildableFactory* const Machine = FindOpen<AKRBuildableFactory>(Pilot);
		return MoveStacks(Pilot, Machine ? Machine->GetPotentialInventory() : nullptr, Pilot.GetCharacter().GetInventory(), Arguments.Text);
	}

	// Takes from the output unless the item lies in the input alone. With 20 of it in the input
	// and none in the output, the 20 come back; with a single one in the output, that one is moved
	// and the 20 stay.
	FObstacle Take(FPilot& Pilot, const FArguments& Arguments)
	{
		UKRInventoryComponent* const Input = FindInput(FindOpen<AActor>(Pilot));
		UKRInventoryComponent* const Output = FindOutput(FindOpen<AActor>(Pilot));
		// Whoever names an item can also take back what a machine has not used yet.
		const bool bIsUnused = Input && CountItems(*Input, Arguments.Text) > 0 && CountItems(*Output, Arguments.Text) == 0;
		return MoveStacks(Pilot, bIsUnused ? Input : Output, Pilot.GetCharacter().GetInventory(), Arguments.Text);
	}

	// --- Machines and workbenches ---

	/** Returns the unlocked recipe of this name that a machine or a workbench offers, or null. */
	TSubclassOf<UKRRecipe> FindRecipe(const FPilot& Pilot, const UObject& Producer, const FString& Name)
	{
		// Without a recipe manager the list stays empty, and the result is null as for an unknown
		// name. The list is already limited to this kind of producer, so a recipe of the same name
		// for another machine is not found.
		TArray<TSubclassOf<UKRRecipe>> Recipes;
		if (const AKRRecipeManager* const Manager = AKRRecipeManager::Get(&Pilot.GetWorld()))
		{
			Manager->GetAvailableRecipesForProducer(Producer.GetClass(), Recipes);
		}
		const auto HasName = [&Name](TSubclassOf<UKRRecipe> Recipe) { return UKRRecipe::GetRecipeName(Recipe).ToString() == Name; };
		const TSubclassOf<UKRRecipe>* const Found = Recipes.FindByPredicate(HasName);
		return Found ? *Found : nullptr;
	}

	FObstacle Craft(FPilot& Pilot, const FArguments& Arguments)
	{
		if (FindOpen<AKRBuildableManufacturer>(Pilot))
		{
			return TEXT("The open machine works by itself when it has power. 'make' sets its recipe, and 'contents' tells what it does.");
		}
		const AActor* const Building = FindOpen<AActor>(Pilot);
		const UKRWorkBench* const Bench = Building ? Building->FindComponentByClass<UKRWorkBench>() : nullptr;
		const TSubclassOf<UKRRecipe> Recipe = Bench ? FindRecipe(Pilot, *Bench, Arguments.Text) : nullptr;
		if (!Recipe)
		{
			return Bench ? TEXT("The workbench has no such recipe; 'offers' lists what there is.") + ExplainSource(Pilot, Arguments.Text)
						 : FObstacle(TEXT("No workbench is open."));
		}
		const FItemAmount Product = UKRRecipe::GetProducts(Recipe)[0];
		// The player asks for items, but a craft yields a whole batch. For 10 items at 4 a batch,
		// the division rounds up to 3 crafts, which make 12. A negative count becomes 0 and leads
		// to no craft at all.
		const int32 NumCrafts = FMath::DivideAndRoundUp(FMath::Max(Arguments.GetCount(), 0), Product.Amount);
		const auto CountProducts = [&Pilot, Product] { return Pilot.GetCharacter().GetInventory()->GetNumItems(Product.ItemClass); };
		FindCalls(Pilot)->Server_Craft(Recipe, NumCrafts);
		// For 3 crafts of 6 seconds at speed 1 this prints 18, at speed 2 it prints 9.
		const float Seconds = NumCrafts * UKRRecipe::GetManualManufacturingDuration(Recipe) / Bench->GetManufacturingSpeed();
		Pilot.Print(FString::Printf(TEXT("It takes %.0f seconds; 'stop' ends it."), Seconds));

		// Each craft has a step of its own, so that the line fails soon after the ingredients have run out.
		constexpr int32 MaxAwaitedCrafts = 1000;
		// Beyond 1000 crafts the line no longer waits, though the whole number has been asked for
		// above. This bounds how many steps one line can add.
		for (int32 Done = 1; Done <= FMath::Min(NumCrafts, MaxAwaitedCrafts); ++Done)
		{
			// Wanted is worked out now, while the steps are being added, so they all start from
			// the same number. With 5 in the inventory and 4 a batch, the steps wait for 9, 13 and
			// 17. The patience begins anew with each step and includes the time of one craft, so a
			// long order does not run out of it while it makes progress.
			Pilot.Then([&Pilot, CountProducts, Wanted = CountProducts() + Done * Product.Amount]
				{ return Unless(CountProducts() >= Wanted, TEXT("The crafting has stopped. ") + DescribeBelongings(Pilot.GetCharacter())); },
				FPilot::DefaultPatience + UKRRecipe::GetManualManufacturingDuration(Recipe));
		}
		return {};
	}

	// Sets the recipe of a machine that works by itself, while Craft is for workbenches. Both find
	// the recipe with FindRecipe, so a name must be unlocked and must suit the producer.
	FObstacle Make(FPilot& Pilot, const FArguments& Arguments)
	{
		const AKRBuildableManufacturer* const Machine = FindOpen<AKRBuildableManufacturer>(Pilot);
		const TSubclassOf<UKRRecipe> Recipe = Machine ? FindRecipe(Pilot, *Machine, Arguments.Text) : nullptr;
		if (!Recipe)
		{
			return Machine ? TEXT("The machine has no such recipe; 'offers' lists what there is.") + ExplainSource(Pilot, Arguments.Text)
						   : FObstacle(TEXT("No machine with recipes is open."));
		}
		TArray<FInventoryStack> Stacks;
		Machine->GetInputInventory()->GetInventoryStacks(Stacks);
		Machine->GetOutputInventory()->GetInventoryStacks(Stacks);
		UKRInventoryLibrary::RemoveAllItemsNotOfResourceForm(Stacks, EResourceForm::RF_SOLID);
		// What is in the machine concerns the player just when the recipe changes, so choosing the
		// present one again prints nothing. The room is checked before the request, while the
		// stacks still lie in the machine. Fluids were taken out of the list above, as they need
		// no slot.
		if (Machine->GetCurrentRecipe() != Recipe && !Stacks.IsEmpty() && !Pilot.GetCharacter().GetInventory()->HasEnoughSpaceForStacks(Stacks))
		{
			Pilot.Print(TEXT("The player has no room for all that was in the machine. The rest is in a crate beside him."));
		}
		FindCalls(Pilot)->Server_ChooseRecipe(Recipe);
		ThenAwait<AKRBuildableManufacturer>(Pilot, [Recipe](const AKRBuildableManufacturer& Used) { return Used.GetCurrentRecipe() == Recipe; });
		return {};
	}

	FObstacle SetClock(FPilot& Pilot, const FArguments& Arguments)
	{
		const AKRBuildableFactory* const Machine = FindOpen<AKRBuildableFactory>(Pilot);
		if (!Machine)
		{
			return TEXT("No machine is open.");
		}
		// Percent become a factor: 150 turns into 1.5. Both limits below are factors as well.
		const float Potential = float(Arguments.Numbers[0] / 100.0);
		if (const FObstacle Obstacle = CheckShards(Potential, Machine->GetCurrentMaxPotential()); !Obstacle.IsEmpty())
		{
			return Obstacle;
		}
		// The limit is rounded up for the text, so that the percentage it names is not below what
		// the machine accepts: 0.125 is shown as 13 %, not as 12 %.
		if (const float Slowest = Machine->GetCurrentMinPotential(); Potential < Slowest)
		{
			return FString::Printf(TEXT("The machine works at %d %% or more; 'standby on' lets it rest."), FMath::CeilToInt32(Slowest * 100.f));
		}
		FindCalls(Pilot)->Server_SetClockSpeed(Potential);
		// The factor is compared with a tolerance of 0.001, a tenth of a percent, because a float
		// need not come back exactly. The pending potential is the one that is read, not the
		// current one.
		ThenAwait<AKRBuildableFactory>(
			Pilot, [Potential](const AKRBuildableFactory& Used) { return FMath::IsNearlyEqual(Used.GetPendingPotential(), Potential, 0.001f); });
		return {};
	}

	// --- Power ---

	template<bool bOn> FObstacle Switch(FPilot& Pilot, const FArguments&)
	{
		if (!FindOpen<AKRBuildableCircuitSwitch>(Pilot))
		{
			return TEXT("No switch is open.");
		}
		// The template makes two plain functions, one for each direction, so that both can stand
		// in the command table without an argument. For the same reason, the condition below can
		// use bOn without a capture.
		FindCalls(Pilot)->Server_SetSwitchOn(bOn);
		ThenAwait<AKRBuildableCircuitSwitch>(Pilot, [](const AKRBuildableCircuitSwitch& Used) { return Used.IsSwitchOn() == bOn; });
		return {};
	}

	FObstacle ResetFuse(FPilot& Pilot, const FArguments&)
	{
		if (!FindOpen<AKRBuildable>(Pilot))
		{
			return TEXT("No building is open.");
		}
		// No step waits for a result here. The line succeeds once the call is made, and a fuse
		// that blows again does not make it fail.
		FindCalls(Pilot)->Server_ResetFuse();
		return {};
	}

	// --- The calendar ---

	FObstacle OpenDay(FPilot& Pilot, const FArguments& Arguments)
	{
		UCalendarCalls* const Calls = Pilot.GetController().GetRemoteCallObjectOfClass<UCalendarCalls>();
		if (!Calls || !FindOpen<AKRBuildableCalendar>(Pilot))
		{
			return Calls ? TEXT("No calendar is open.") : NoCalls;
		}
		// The day goes out as typed, counting from 1 as IsSlotOpened does. 'take' then reaches
		// what lies behind it, because MoveStacks passes over days that are still closed.
		Calls->Server_OpenDay(Arguments.GetCount());
		ThenAwait<AKRBuildableCalendar>(Pilot, [Day = Arguments.GetCount()](const AKRBuildableCalendar& Used) { return Used.IsSlotOpened(Day); });
		return {};
	}

	// --- Drop pods ---

	FObstacle Unseal(FPilot& Pilot, const FArguments&)
	{
		if (!FindOpen<AKRDropPod>(Pilot))
		{
			return TEXT("No drop pod is open.");
		}
		FindCalls(Pilot)->Server_OpenDropPod();
		// The refusal includes the offers of the pod, so that the player learns what it asks for.
		// If he closes the pod meanwhile, the step fails too, since FindOpen then returns null.
		Pilot.Then(
			[&Pilot]
			{
				const AKRDropPod* const Pod = FindOpen<AKRDropPod>(Pilot);
				return Unless(Pod && Pod->HasBeenOpened(), NoAnswer + FString(TEXT(" ")) + DescribeOffers(Pilot));
			});
		return {};
	}

	// --- Restrooms ---

	FObstacle Flush(FPilot& Pilot, const FArguments&)
	{
		if (!FindOpen<AKRRestroom>(Pilot))
		{
			return TEXT("No restroom is open.");
		}
		FindCalls(Pilot)->Server_Flush();
		ThenAwait<AKRRestroom>(Pilot, [](const AKRRestroom& Used) { return Used.GetStorageInventory()->IsEmpty(); });
		return {};
	}

	// --- The blueprint designer ---

	const TCHAR* const NoDesigner = TEXT("No blueprint designer is open.");

	/** Adds a step that waits until the open designer holds what was asked for, and says what another copy would cost. */
	template<class ConditionType> void ThenAwaitDesigner(FPilot& Pilot, ConditionType Condition)
	{
		ThenAwait<AKRBuildableBlueprintDesigner>(Pilot, Condition);
		// The steps run in order, so this report comes after the condition is met and describes
		// the new content. It returns no obstacle whatever happens: if the designer was closed in
		// between, it reports 0 buildings instead of failing a line whose work is done.
		Pilot.Then(
			[&Pilot]
			{
				const auto* const Designer = FindOpen<AKRBuildableBlueprintDesigner>(Pilot);
				Pilot.Print(
					FString::Printf(TEXT("Buildings in the designer: %d. They cost %s."), Designer ? Designer->GetBuildablesInBlueprintDesigner().Num() : 0,
						*DescribeAmounts(Designer ? Designer->GetItemCost() : TArray<FItemAmount>())));
				return FObstacle();
			});
	}

	// Saves under the typed name in one of three ways. The name of the blueprint that is in the
	// designer keeps the designer's own record. The name of another existing blueprint takes over
	// the record of that one. A new name starts from the designer's record and changes the name
	// alone.
	FObstacle SaveBlueprint(FPilot& Pilot, const FArguments& Arguments)
	{
		AKRBuildableBlueprintDesigner* const Designer = FindOpen<AKRBuildableBlueprintDesigner>(Pilot);
		if (!Designer)
		{
			return NoDesigner;
		}
		FBlueprintRecord Record = Designer->GetCurrentBlueprintRecord();
		const AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get(&Pilot.GetWorld());
		const UKRBlueprintDescriptor* const Replaced = Blueprints ? Blueprints->FindBlueprintDescriptor(Arguments.Text) : nullptr;
		// If the designer already holds the blueprint of this name, its record is the right one
		// and must not be replaced, so this is for overwriting another blueprint.
		if (Replaced && Record.BlueprintName != Arguments.Text)
		{
			// Only the buildings are new: the blueprint stays as players have described and sorted it.
			Record = Replaced->GetDescriptorAsRecord();
			Blueprints->AssignCurrentCategoryToBlueprintRecord(Record);
		}
		Record.BlueprintName = Arguments.Text;
		Designer->SaveBlueprint(Record, &Pilot.GetController());
		ThenAwaitDesigner(
			Pilot, [Name = Arguments.Text](const AKRBuildableBlueprintDesigner& Used) { return Used.GetCurrentBlueprintRecord().BlueprintName == Name; });
		return {};
	}

	FObstacle LoadBlueprint(FPilot& Pilot, const FArguments& Arguments)
	{
		AKRBuildableBlueprintDesigner* const Designer = FindOpen<AKRBuildableBlueprintDesigner>(Pilot);
		const AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get(&Pilot.GetWorld());
		UKRBlueprintDescriptor* const Blueprint = Blueprints ? Blueprints->FindBlueprintDescriptor(Arguments.Text) : nullptr;
		if (!Designer || !Blueprint)
		{
			return Designer ? TEXT("There is no such blueprint.") : NoDesigner;
		}
		// The result is known at once, so refusals are told here and need no step. Success still
		// needs the wait below, which looks for the name in the designer's record.
		switch (Designer->LoadBlueprintIntoDesigner(Blueprint, &Pilot.GetController()))
		{
		case EBlueprintDesignerLoadResult::BDLR_Success: break;
		case EBlueprintDesignerLoadResult::BDLR_CannotAfford: return TEXT("Neither the player nor the designer's store can pay for it.");
		case EBlueprintDesignerLoadResult::BDLR_MissingRecipes: return TEXT("Not all of its recipes are unlocked.");
		case EBlueprintDesignerLoadResult::BDLR_IncorrectDimensions: return TEXT("It was made in a designer of another size.");
		default: return TEXT("It cannot be read.");
		}
		ThenAwaitDesigner(
			Pilot, [Name = Arguments.Text](const AKRBuildableBlueprintDesigner& Used) { return Used.GetCurrentBlueprintRecord().BlueprintName == Name; });
		return {};
	}

	FObstacle ClearDesigner(FPilot& Pilot, const FArguments&)
	{
		AKRBuildableBlueprintDesigner* const Designer = FindOpen<AKRBuildableBlueprintDesigner>(Pilot);
		if (!Designer)
		{
			return NoDesigner;
		}
		Designer->DismantleCurrentBuildables(&Pilot.GetController());
		ThenAwaitDesigner(Pilot, [](const AKRBuildableBlueprintDesigner& Used) { return Used.GetBuildablesInBlueprintDesigner().IsEmpty(); });
		return {};
	}

	/** Tells the player what he can use from now on. */
	void PrintGifts(FPilot& Pilot, TSubclassOf<UKRSchematic> Schematic)
	{
		if (const FString Gifts = DescribeGifts(Schematic); !Gifts.IsEmpty())
		{
			Pilot.Print(TEXT("Unlocked: ") + Gifts);
		}
	}

	// --- The HUB terminal ---

	FObstacle Pay(FPilot& Pilot, const FArguments& Arguments)
	{
		constexpr double SecondsBetweenLaunches = 0.5;
		const TArray<ESchematicType> Types = { ESchematicType::EST_Tutorial, ESchematicType::EST_Milestone };
		UProgressionCalls* const Calls = Pilot.GetController().GetRemoteCallObjectOfClass<UProgressionCalls>();
		if (!FindOpen<AKRBuildableHubTerminal>(Pilot) || !Calls)
		{
			return TEXT("The HUB terminal is not open.");
		}
		const TSubclassOf<UKRSchematic> Milestone = FindOffer(Pilot, Types, Arguments.Text);
		if (!Milestone)
		{
			return TEXT("The terminal does not offer it. ") + ExplainMissingOffer(Pilot, Types, Arguments.Text);
		}
		// The payments and the launch do not say which milestone they are for, so this choice has
		// to come before them.
		Calls->Server_ChooseMilestone(Milestone);
		// One call goes out for each kind of item in the price. Whether all was paid shows later,
		// when the launch succeeds or ExplainMissingLaunch tells what is in the way.
		for (const FItemAmount& Cost : UKRSchematic::GetCost(Milestone))
		{
			Calls->Server_PayMilestone(Cost);
		}
		// The ship may still be on its way when the last item is paid, so the launch is asked for until it has happened.
		Pilot.Then(
			[&Pilot, Milestone, NextLaunch = 0.0]() mutable -> FObstacle
			{
				const AKRSchematicManager* const Schematics = AKRSchematicManager::Get(&Pilot.GetWorld());
				// This is tested before the launch is asked for, so that no further request goes
				// out once the milestone is bought. The gifts are printed once, since the empty
				// answer ends the step.
				if (Schematics && Schematics->IsSchematicPurchased(Milestone))
				{
					PrintGifts(Pilot, Milestone);
					return {};
				}
				// NextLaunch starts at 0, so the first run of the step asks at once. After that,
				// half a second passes between two requests, however many frames there are.
				if (Pilot.GetStepTime() >= NextLaunch)
				{
					NextLaunch = Pilot.GetStepTime() + SecondsBetweenLaunches;
					Pilot.GetController().GetRemoteCallObjectOfClass<UProgressionCalls>()->Server_LaunchMilestone();
				}
				return ExplainMissingLaunch(Pilot, Milestone);
			});
		return {};
	}

	// --- Research ---

	/** Returns the research of this name that an unlocked tree offers, with its tree; null if there is none. */
	std::pair<TSubclassOf<UKRSchematic>, TSubclassOf<UKRResearchTree>> FindResearch(const AKRResearchManager& Research, const FString& Name)
	{
		TArray<TSubclassOf<UKRResearchTree>> Trees;
		Research.GetAllResearchTrees(Trees);
		for (const TSubclassOf<UKRResearchTree> Tree : Trees)
		{
			// A locked tree gives an empty list instead of its nodes, so its research is not
			// found, just as if it did not exist. The first match ends the search.
			for (UKRResearchTreeNode* const Node : Research.IsResesearchTreeUnlocked(Tree) ? UKRResearchTree::GetNodes(Tree) : TArray<UKRResearchTreeNode*>())
			{
				const TSubclassOf<UKRSchematic> Schematic = Node->GetNodeSchematic();
				if (Schematic && UKRSchematic::GetSchematicDisplayName(Schematic).ToString() == Name)
				{
					return { Schematic, Tree };
				}
			}
		}
		return {};
	}

	bool IsPurchased(const FPilot& Pilot, TSubclassOf<UKRSchematic> Schematic)
	{
		const AKRSchematicManager* const Schematics = AKRSchematicManager::Get(&Pilot.GetWorld());
		return Schematics && Schematics->IsSchematicPurchased(Schematic, &Pilot.GetController());
	}

	/** Names the research that keeps another one from starting, and the line that claims its result. It is empty if there is none. */
	FString ExplainQueue(const AKRResearchManager& Research, TSubclassOf<UKRSchematic> Schematic)
	{
		const auto IsReel = [](TSubclassOf<UKRSchematic> Each) { return UKRSchematic::GetType(Each) == ESchematicType::EST_HardDrive; };
		TArray<TSubclassOf<UKRSchematic>> Others;
		// Reading a reel is not held up by this queue, so for it the list stays empty and so does
		// the answer. The running research is added before the finished ones.
		if (!IsReel(Schematic) && !Research.CanResearchBeInitiated(Schematic))
		{
			Others.Add(Research.GetResearchBeingConducted());
			Research.GetAllCompletedResearch(Others);
		}
		for (const TSubclassOf<UKRSchematic> Other : Others)
		{
			const FString Name = Other ? UKRSchematic::GetSchematicDisplayName(Other).ToString() : FString();
			// The running research is null when there is none, and the wanted one cannot hold up
			// itself. Other research is named when FindResearch finds it, because the advice is to
			// type 'research NAME', which searches in the same way.
			if (Other && Other != Schematic && (IsReel(Other) || FindResearch(Research, Name).first))
			{
				const FString Line = IsReel(Other) ? FString(TEXT("read reel")) : TEXT("research ") + Name;
				return FString::Printf(TEXT("'%s' comes first: '%s' waits for its end and claims the result."), *Name, *Line);
			}
		}
		return FString();
	}

	/**
	 * Pays for a research, and adds steps that wait until its time is over and claim what it grants. If somebody has left a result of the same research
	 * unclaimed, the player claims that one and pays nothing, because it keeps other research from starting.
	 */
	void BeginResearch(FPilot& Pilot, AKRResearchManager& Research, TSubclassOf<UKRSchematic> Schematic, TSubclassOf<UKRResearchTree> Tree)
	{
		if (!Research.IsResearchComplete(Schematic))
		{
			Research.InitiateResearch(&Pilot.GetController(), Schematic, Tree);
		}
		// Another player may claim the result first, and then it no longer shows as running or
		// complete, but as purchased. Reels are left out, because each of them goes through the
		// same schematic, so its purchase says nothing about the present reel.
		const auto HasFriendClaimedIt = [&Pilot, Schematic]
		{ return UKRSchematic::GetType(Schematic) != ESchematicType::EST_HardDrive && IsPurchased(Pilot, Schematic); };
		const auto AwaitBegin = [&Pilot, Schematic, HasFriendClaimedIt]() -> FObstacle
		{
			const AKRResearchManager* const Manager = AKRResearchManager::Get(&Pilot.GetWorld());
			// A finished research counts as begun. This covers a result that was left unclaimed,
			// for which nothing was started above, and a research so short that it was over before
			// this step ran.
			if (HasFriendClaimedIt() || (Manager && (Manager->IsResearchBeingConducted(Schematic) || Manager->IsResearchComplete(Schematic))))
			{
				return {};
			}
			const FString Queue = Manager ? ExplainQueue(*Manager, Schematic) : FString();
			return TEXT("It has not begun. ") + (Queue.IsEmpty() ? DescribeBelongings(Pilot.GetCharacter()) : Queue);
		};
		// Once the research is complete, the claim is made a single time, because the empty answer
		// ends the step. Whether it worked is left to the step that the caller adds:
		// ThenAwaitPurchase for a research, the count of reels in ReadReel.
		const auto Claim = [&Pilot, Schematic, HasFriendClaimedIt]() -> FObstacle
		{
			AKRResearchManager* const Manager = AKRResearchManager::Get(&Pilot.GetWorld());
			if (!Manager || !Manager->IsResearchComplete(Schematic))
			{
				return Unless(HasFriendClaimedIt(), TEXT("It has not been completed."));
			}
			Manager->ClaimResearchResults(&Pilot.GetController(), Schematic);
			return {};
		};
		Pilot.Then(AwaitBegin);
		// Beginning and finishing are two steps, so that a research that cannot begin fails after
		// the usual patience. The full duration is added for this step alone: with 180 seconds to
		// complete, it waits those and the default on top.
		Pilot.Then(Claim, FPilot::DefaultPatience + UKRSchematic::GetTimeToComplete(Schematic));
	}

	// Waits for what a claim leads to and then prints what it unlocked. Study and Learn both end
	// with it, because neither claim returns a result to test.
	void ThenAwaitPurchase(FPilot& Pilot, TSubclassOf<UKRSchematic> Schematic)
	{
		Pilot.Then(
			[&Pilot, Schematic]() -> FObstacle
			{
				if (!IsPurchased(Pilot, Schematic))
				{
					return NoAnswer;
				}
				PrintGifts(Pilot, Schematic);
				return {};
			});
	}

	/** Returns the research manager if a study desk is open, or null. */
	AKRResearchManager* FindOpenResearch(FPilot& Pilot)
	{
		return FindOpen<AKRBuildableResearchStation>(Pilot) ? AKRResearchManager::Get(&Pilot.GetWorld()) : nullptr;
	}

	const TCHAR* const NoDesk = TEXT("No study desk is open.");

	FObstacle Study(FPilot& Pilot, const FArguments& Arguments)
	{
		AKRResearchManager* const Research = FindOpenResearch(Pilot);
		if (!Research)
		{
			return NoDesk;
		}
		const auto [Schematic, Tree] = FindResearch(*Research, Arguments.Text);
		if (!Schematic)
		{
			return TEXT("No unlocked tree has such a research; 'offers' lists what there is.");
		}
		// Without this test, HasFriendClaimedIt would hold from the start. The steps would then
		// pass at once and report success for a research that nobody began now.
		if (IsPurchased(Pilot, Schematic))
		{
			return TEXT("The players have it already.");
		}
		BeginResearch(Pilot, *Research, Schematic, Tree);
		ThenAwaitPurchase(Pilot, Schematic);
		return {};
	}

	FObstacle ReadReel(FPilot& Pilot, const FArguments&)
	{
		AKRResearchManager* const Research = FindOpenResearch(Pilot);
		if (!Research)
		{
			return NoDesk;
		}
		TArray<UKRHardDrive*> ReadBefore;
		Research->GetUnclaimedHardDrives(ReadBefore);
		// There is no tree for a reel, so null takes its place.
		BeginResearch(Pilot, *Research, UKRHardDriveSettings::GetHardDriveResearchSchematic(), nullptr);
		// Reels that were read earlier may still wait for a choice, so a mere presence proves
		// nothing. With 2 before, the step waits until there are 3, and takes the last one in the
		// list as the new one. It then prints the offers, from which 'learn' chooses.
		Pilot.Then(
			[&Pilot, NumReadBefore = ReadBefore.Num()]() -> FObstacle
			{
				TArray<UKRHardDrive*> HardDrives;
				AKRResearchManager::Get(&Pilot.GetWorld())->GetUnclaimedHardDrives(HardDrives);
				if (HardDrives.Num() <= NumReadBefore)
				{
					return NoAnswer;
				}
				TArray<TSubclassOf<UKRSchematic>> Offers;
				HardDrives.Last()->GetSchematics(Offers);
				const auto GetName = [](TSubclassOf<UKRSchematic> Offer) { return UKRSchematic::GetSchematicDisplayName(Offer).ToString(); };
				Pilot.Print(TEXT("It offers: ") + FString::JoinBy(Offers, TEXT(", "), GetName));
				return {};
			});
		return {};
	}

	// Looks through the offers of the reels that were read but not yet used, and claims the first
	// that has the name. If two reels offer the same, the earlier one in the list is used up.
	FObstacle Learn(FPilot& Pilot, const FArguments& Arguments)
	{
		AKRResearchManager* const Research = FindOpenResearch(Pilot);
		if (!Research)
		{
			return NoDesk;
		}
		TArray<UKRHardDrive*> HardDrives;
		Research->GetUnclaimedHardDrives(HardDrives);
		for (UKRHardDrive* const HardDrive : HardDrives)
		{
			TArray<TSubclassOf<UKRSchematic>> Offers;
			HardDrive->GetSchematics(Offers);
			for (const TSubclassOf<UKRSchematic> Offer : Offers)
			{
				if (UKRSchematic::GetSchematicDisplayName(Offer).ToString() == Arguments.Text)
				{
					HardDrive->ClaimSchematic(&Pilot.GetController(), Offer);
					ThenAwaitPurchase(Pilot, Offer);
					return {};
				}
			}
		}
		return TEXT("No memory reel offers it.");
	}

	// --- Coupons ---

	FObstacle PrintCoupons(FPilot& Pilot, const FArguments& Arguments)
	{
		AKRBuildableResourceSink* const Sink = FindOpen<AKRBuildableResourceSink>(Pilot);
		UProgressionCalls* const Calls = Pilot.GetController().GetRemoteCallObjectOfClass<UProgressionCalls>();
		if (!Sink || !Calls)
		{
			return Calls ? TEXT("Nothing that prints coupons is open.") : NoCalls;
		}
		const AKRResourceSinkSubsystem* const Points = AKRResourceSinkSubsystem::Get(&Pilot.GetWorld());
		// This test spares a wait whose failure could not be explained: with 3 coupons earned and
		// 5 wanted, the text says so and tells how many points the next one needs. Without the
		// subsystem, the request goes out untested.
		if (Points && Points->GetNumCoupons() < Arguments.GetCount())
		{
			return FString::Printf(TEXT("Coupons to print: %d. The next one needs another %lld points."), Points->GetNumCoupons(),
				Points->GetNumPointsToNextCoupon(EResourceSinkTrack::RST_Default));
		}
		Calls->Server_PrintCoupons(Sink, Arguments.GetCount());
		// The wait ends when the coupon inventory is no longer empty. It does not count the
		// coupons.
		ThenAwait<AKRBuildableResourceSink>(Pilot, [](const AKRBuildableResourceSink& Used) { return !Used.GetCouponInventory()->IsEmpty(); });
		return {};
	}

	FObstacle Buy(FPilot& Pilot, const FArguments& Arguments)
	{
		AKRBuildableResourceSinkShop* const Shop = FindOpen<AKRBuildableResourceSinkShop>(Pilot);
		UProgressionCalls* const Calls = Pilot.GetController().GetRemoteCallObjectOfClass<UProgressionCalls>();
		if (!Shop || !Calls)
		{
			return TEXT("No shop is open.");
		}
		const TArray<ESchematicType> Types = { ESchematicType::EST_ResourceSink };
		const TSubclassOf<UKRSchematic> Entry = FindOffer(Pilot, Types, Arguments.Text);
		if (!Entry)
		{
			return TEXT("The shop does not offer it. ") + ExplainMissingOffer(Pilot, Types, Arguments.Text);
		}
		// The call takes a list, but a line buys one entry at a time.
		Calls->Server_Buy(Shop, { Entry });
		// Other players may use the shop meanwhile, so its contents count only where the rules of the session make the purchase free.
		const auto DescribeResult = [&Pilot, bIsFree = UKRSchematic::GetCost(Entry).IsEmpty()]
		{
			const AKRBuildableResourceSinkShop* const Open = FindOpen<AKRBuildableResourceSinkShop>(Pilot);
			return bIsFree && Open ? DescribeInventory(Open->GetShopInventory()) : DescribeBelongings(Pilot.GetCharacter());
		};
		// An entry may be marked as purchased, or the purchase may show in what the player has, so
		// either one is enough. Before is taken once, when the step is added, while DescribeResult
		// runs again in each try; both must describe the same place, which is why one lambda
		// serves for both.
		Pilot.Then(
			[&Pilot, Entry, DescribeResult, Before = DescribeResult()] { return Unless(IsPurchased(Pilot, Entry) || DescribeResult() != Before, NoAnswer); });
		return {};
	}

	// --- The next game phase ---

	FObstacle SendShipment(FPilot& Pilot, const FArguments&)
	{
		AKRBuildableSpaceElevator* const Elevator = FindOpen<AKRBuildableSpaceElevator>(Pilot);
		if (!Elevator || !Elevator->IsReadyToUpgrade())
		{
			return Elevator ? TEXT("The next phase is not paid in full.") : TEXT("Nothing that sends shipments is open.");
		}
		constexpr float TravelTime = 5.f;
		// Sealing comes before sending, and the timer starts last. Its 5 seconds are also added to
		// the patience of the step below, which would otherwise have to fit the journey into the
		// default.
		Elevator->SetSpaceElevatorState(ESpaceElevatorState::ESES_Seal, &Pilot.GetController());
		Elevator->SetSpaceElevatorState(ESpaceElevatorState::ESES_Send, &Pilot.GetController());
		Elevator->StartSpaceElevatorUpgradeTimer(TravelTime);
		Pilot.Then(
			[&Pilot]
			{
				const AKRBuildableSpaceElevator* const Used = FindOpen<AKRBuildableSpaceElevator>(Pilot);
				// The state alone would not do, since loading is also what comes before a
				// shipment. IsReadyToUpgrade was true when the line began, so loading together
				// with a phase that is not yet paid shows that the next one has begun.
				return Unless(Used && Used->GetSpaceElevatorState() == ESpaceElevatorState::ESES_Load && !Used->IsReadyToUpgrade(), NoAnswer);
			},
			FPilot::DefaultPatience + TravelTime);
		return {};
	}
}

// A third value sets how long the function itself is tried again. With NoPatience, an obstacle
// such as an unknown name ends the line at once, but the steps that the function adds keep their
// own patience. LongPatience suits 'wait until holding', which does nothing but look. 'take all'
// and 'take ITEM' share one function, since MoveStacks takes an empty name for all stacks.
TArray<FCommand> MakeWindowCommands()
{
	return {
		{ TEXT("equip ITEM"), TEXT("takes a tool that the player carries into his hands, or puts on what is worn"), &Equip },
		{ TEXT("unequip ITEM"), TEXT("puts a tool, or what is worn, back into the inventory"), &Unequip },
		{ TEXT("open"), TEXT("puts the build gun away, and opens the window of the building, crate, drop pod or vehicle that the player looks at"), &Open },
		{ TEXT("close"), TEXT("closes the open window, a popup or the pause menu"), &Close },
		{ TEXT("offers"), TEXT("lists what the open window offers with its prices, or the build menu while the build gun is out"), &ListOffers },
		{ TEXT("contents"), TEXT("reports what is in the open thing, what it does and what keeps it from that, or reads the open sign"), &ReportContents,
			NoPatience },
		{ TEXT("put N ITEM"), TEXT("moves so many items of one stack into the open thing"), &PutSome },
		{ TEXT("put ITEM"), TEXT("moves the player's stacks of an item into the open thing"), &Put },
		{ TEXT("upload N ITEM"), TEXT("moves so many items of one stack to the player's upload slots, from where they go to the central storage"), &Upload },
		{ TEXT("refuel ITEM"), TEXT("moves the player's stacks of a fuel into the tank of the open thing"), &Refuel },
		{ TEXT("insert ITEM"), TEXT("moves shards into the slots of the open machine, which lets it work faster or yield more"), &Insert },
		{ TEXT("extract ITEM"), TEXT("moves shards out of the slots of the open machine"), &Extract },
		{ TEXT("take all"), TEXT("moves all stacks out of the open thing, but for what a machine has not used yet"), &Take },
		{ TEXT("take ITEM"), TEXT("moves the stacks of one item out of the open thing"), &Take },
		{ TEXT("wait until holding N ITEM"), TEXT("waits until the open thing holds at least so many, or so many cubic metres of a fluid"), &IsHolding,
			LongPatience },
		{ TEXT("craft N ITEM"), TEXT("crafts so many items at the open workbench"), &Craft },
		{ TEXT("make RECIPE"), TEXT("sets the recipe of the open machine"), &Make },
		{ TEXT("clock N"), TEXT("sets the clock speed of the open machine, in percent"), &SetClock },
		{ TEXT("switch on"), TEXT("turns the open switch on"), &Switch<true> },
		{ TEXT("switch off"), TEXT("turns the open switch off"), &Switch<false> },
		{ TEXT("open day N"), TEXT("opens a day of the open calendar"), &OpenDay },
		{ TEXT("reset fuse"), TEXT("resets the fuse of the open building's circuit"), &ResetFuse },
		{ TEXT("unseal"), TEXT("pays for the reward in the open drop pod"), &Unseal },
		{ TEXT("flush"), TEXT("flushes the open restroom, with what was put into it"), &Flush },
		{ TEXT("save blueprint NAME"), TEXT("saves what stands in the open blueprint designer"), &SaveBlueprint },
		{ TEXT("load blueprint NAME"), TEXT("replaces what stands in the open blueprint designer by a copy of a blueprint"), &LoadBlueprint },
		{ TEXT("clear blueprint"), TEXT("dismantles what stands in the open blueprint designer"), &ClearDesigner },
		{ TEXT("pay MILESTONE"), TEXT("pays and launches a milestone or an upgrade of the HUB, at the open terminal"), &Pay },
		{ TEXT("research NAME"), TEXT("pays for a research at the open study desk, and claims its result"), &Study, NoPatience },
		{ TEXT("read reel"), TEXT("reads a memory reel at the open study desk, and tells what it offers"), &ReadReel, NoPatience },
		{ TEXT("learn NAME"), TEXT("takes one of the offers of a memory reel that was read, which uses up the reel"), &Learn, NoPatience },
		{ TEXT("print N coupons"), TEXT("prints coupons at the open grinder"), &PrintCoupons },
		{ TEXT("buy NAME"), TEXT("buys something with coupons at the open kiosk"), &Buy, NoPatience },
		{ TEXT("send shipment"), TEXT("sends the parts in the open sky hoist, which begins the next phase of the game"), &SendShipment },
	};
}
