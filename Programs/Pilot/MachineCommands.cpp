/*
 * Holds the commands that operate the open machine, pipe part, lamp or creative building, and
 * those that handle the player's belongings. MakeMachineCommands ties each text pattern to a
 * handler, which checks its arguments, sends a server call and, in nearly all cases, queues a step
 * that waits for the effect. Handlers for open things go through Ask, those for carried stacks
 * through ChangeStack. An empty FObstacle means that the call was sent, and a text tells why it
 * was not. Handlers read Numbers by index, so their pattern must supply enough of them.
 */
#include "Buildables/KRBuildableCheatFluidSink.h"
#include "Buildables/KRBuildableCheatFluidSpawner.h"
#include "Buildables/KRBuildableCheatItemSpawner.h"
#include "Buildables/KRBuildableLightSource.h"
#include "Buildables/KRBuildableLightsControlPanel.h"
#include "Buildables/KRBuildablePipeHyperJunction.h"
#include "Buildables/KRBuildablePipelinePump.h"
#include "Buildables/KRBuildablePriorityPowerSwitch.h"
#include "Buildables/KRBuildableSplitterSmart.h"
#include "Character/KRCharacterPlayer.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Inventory/KRCentralStorageSubsystem.h"
#include "Inventory/KRInventoryComponent.h"
#include "InventoryCalls.h"
#include "MachineCalls.h"
#include "Pipes/KRFluidIntegrantInterface.h"
#include "PlayerReports.h"
#include "Resources/KRAnyUndefinedDescriptor.h"
#include "Resources/KRItemDescriptor.h"
#include "Resources/KRNoneDescriptor.h"
#include "Resources/KROverflowDescriptor.h"
#include "Resources/KRWildCardDescriptor.h"
#include "Windows.h"

namespace
{
	/** Makes a call for the open thing, which must be of this class, and adds a step that waits until the thing shows the effect. */
	template<class T, class CallType, class ConditionType> FObstacle Ask(FPilot& Pilot, CallType Call, ConditionType HasEffect)
	{
		UMachineCalls* const Calls = Pilot.GetController().GetRemoteCallObjectOfClass<UMachineCalls>();
		if (!Calls || !FindOpen<T>(Pilot))
		{
			// One test covers both failures, so the text is chosen here: a missing call object is
			// named first, even if nothing is open either.
			return Calls ? TEXT("Nothing that has this setting is open.") : NoCalls;
		}
		// Call runs before Ask returns, so it may capture the arguments by reference. HasEffect is
		// handed to a step that runs later, when those arguments may be gone, so it must capture
		// copies.
		Call(*Calls, *FindOpen<T>(Pilot));
		ThenAwait<T>(Pilot, HasEffect);
		return {};
	}

	const TCHAR* const NoItem = TEXT("There is no such item.");

	// --- Machines ---

	template<bool bOn> FObstacle SetStandby(FPilot& Pilot, const FArguments&)
	{
		// The state is a template parameter, so that "on" and "off" are two plain functions with
		// the signature that the command table takes.
		return Ask<AKRBuildableFactory>(
			Pilot, [](UMachineCalls& Calls, const AKRBuildableFactory&) { Calls.Server_SetStandby(bOn); },
			[](const AKRBuildableFactory& Used) { return Used.IsProductionPaused() == bOn; });
	}

	FObstacle SetYield(FPilot& Pilot, const FArguments& Arguments)
	{
		const AKRBuildableFactory* const Machine = FindOpen<AKRBuildableFactory>(Pilot);
		// Percent becomes a factor: 150 gives 1.5.
		const float Boost = float(Arguments.Numbers[0] / 100.0);
		// The shards are checked only if a machine is open. Otherwise the obstacle stays empty
		// here, and Ask below reports that nothing suitable is open.
		if (const FObstacle Obstacle = Machine ? CheckShards(Boost, Machine->GetCurrentMaxProductionBoost()) : FObstacle(); !Obstacle.IsEmpty())
		{
			return Obstacle;
		}
		// Waits for the pending boost, not the current one. The tolerance of 0.001, a tenth of a
		// percent, absorbs rounding of the float.
		return Ask<AKRBuildableFactory>(
			Pilot, [Boost](UMachineCalls& Calls, const AKRBuildableFactory&) { Calls.Server_SetProductionBoost(Boost); },
			[Boost](const AKRBuildableFactory& Used) { return FMath::IsNearlyEqual(Used.GetPendingProductionBoost(), Boost, 0.001f); });
	}

	FObstacle SetPriority(FPilot& Pilot, const FArguments& Arguments)
	{
		return Ask<AKRBuildablePriorityPowerSwitch>(
			Pilot, [&](UMachineCalls& Calls, const AKRBuildablePriorityPowerSwitch&) { Calls.Server_SetPriority(Arguments.GetCount()); },
			[Priority = Arguments.GetCount()](const AKRBuildablePriorityPowerSwitch& Used) { return Used.GetPriority() == Priority; });
	}

	FObstacle SetRules(FPilot& Pilot, const TArray<FSplitterSortRule>& Rules)
	{
		// The effect is judged by the number of rules alone. AddRule sends one rule more than the
		// sorter has, and "sort none" waits for a count of zero.
		return Ask<AKRBuildableSplitterSmart>(
			Pilot, [&](UMachineCalls& Calls, const AKRBuildableSplitterSmart&) { Calls.Server_SetSortRules(Rules); },
			[NumRules = Rules.Num()](const AKRBuildableSplitterSmart& Used) { return Used.GetNumSortRules() == NumRules; });
	}

	/** Returns the item of this name, or the class that stands in a rule for any item, any other item, overflow or none; null if there is no such class. */
	TSubclassOf<UKRItemDescriptor> FindRuleClass(const FString& Name)
	{
		// The four special classes are compared by their displayed names before the ordinary
		// items, so they win if an item has the same name. The comparison ignores case.
		for (UClass* const Class : { UKRWildCardDescriptor::StaticClass(), UKRAnyUndefinedDescriptor::StaticClass(), UKROverflowDescriptor::StaticClass(),
				 UKRNoneDescriptor::StaticClass() })
		{
			if (UKRItemDescriptor::GetItemName(Class).ToString() == Name)
			{
				return Class;
			}
		}
		return FindItemClass(Name);
	}

	FObstacle AddRule(FPilot& Pilot, const FArguments& Arguments)
	{
		// Null if no sorter is open. The checks below then skip the sorter, and SetRules gives the
		// refusal. An unknown item is reported before that.
		const AKRBuildableSplitterSmart* const Sorter = FindOpen<AKRBuildableSplitterSmart>(Pilot);
		const TSubclassOf<UKRItemDescriptor> Item = FindRuleClass(Arguments.Text);
		if (!Item)
		{
			return NoItem;
		}
		TArray<UKRFactoryConnectionComponent*> Outputs;
		if (Sorter)
		{
			Sorter->GetComponents(Outputs);
			// The component list holds the inputs as well. Only outputs may remain, since their
			// number is the upper limit for the argument.
			Outputs.RemoveAll([](const UKRFactoryConnectionComponent* Port) { return Port->GetDirection() != EFactoryConnectionDirection::FCD_OUTPUT; });
		}
		// With three outputs, 1 to 3 pass, while 0 and 4 are refused.
		if (Sorter && (Arguments.GetCount() < 1 || Arguments.GetCount() > Outputs.Num()))
		{
			return FString::Printf(TEXT("The sorter has the outputs 1 to %d."), Outputs.Num());
		}
		// The call sends the complete list, so the new rule is added to a copy of the present
		// ones; sending it alone would lose the others. Players count outputs from 1 and rules
		// from 0, so output 3 is stored as 2.
		TArray<FSplitterSortRule> Rules = Sorter ? Sorter->GetSortRules() : TArray<FSplitterSortRule>();
		Rules.Emplace(Item, Arguments.GetCount() - 1);
		return SetRules(Pilot, Rules);
	}

	// --- Pipes and tubes ---

	FObstacle LimitFlow(FPilot& Pilot, const FArguments& Arguments)
	{
		// "limit flow no more" comes without a number and is sent as -1. The condition raises that
		// to 0, so a removed limit is recognised by a value of zero or below. For a limit of 5, it
		// accepts values up to 5 plus a tiny margin.
		const float Rate = Arguments.Numbers.IsEmpty() ? -1.f : float(Arguments.Numbers[0]);
		return Ask<AKRBuildablePipelinePump>(
			Pilot, [Rate](UMachineCalls& Calls, const AKRBuildablePipelinePump&) { Calls.Server_SetFlowLimit(Rate); },
			[Rate](const AKRBuildablePipelinePump& Used) { return Used.GetUserFlowLimit() <= FMath::Max(Rate, 0.f) + UE_KINDA_SMALL_NUMBER; });
	}

	template<bool bWholeNetwork> FObstacle FlushPipes(FPilot& Pilot, const FArguments&)
	{
		// The condition is always true, so success means that the request was sent, not that the
		// pipes are empty. The class is the general one, because valves, pumps and cisterns all
		// use this command.
		return Ask<AKRBuildable>(
			Pilot, [](UMachineCalls& Calls, const AKRBuildable&) { Calls.Server_FlushPipes(bWholeNetwork); }, [](const AKRBuildable&) { return true; });
	}

	FObstacle SetExit(FPilot& Pilot, const FArguments& Arguments)
	{
		// Exit 2 is sent as index 1. The condition tests the index before it reads the list, as
		// the number has not been compared with the number of exits; for an index outside the list
		// it stays false.
		return Ask<AKRBuildablePipeHyperJunction>(
			Pilot, [&](UMachineCalls& Calls, const AKRBuildablePipeHyperJunction&) { Calls.Server_SetDefaultExit(Arguments.GetCount() - 1); },
			[Index = Arguments.GetCount() - 1](const AKRBuildablePipeHyperJunction& Used)
			{ return Used.GetConnectionInfoList().IsValidIndex(Index) && Used.GetConnectionInfoList()[Index].bDefaultRoute; });
	}

	// --- Lights ---

	/** Sets the open lamp, or the open desk with its lamps. Without numbers, each lamp keeps its colour and intensity. */
	template<bool bOn> FObstacle SetLight(FPilot& Pilot, const FArguments& Arguments)
	{
		// Generic, so that the same code serves the lamp and the desk, which both offer the light
		// data and the switch state.
		const auto Call = [&](UMachineCalls& Calls, const auto& Used)
		{
			Calls.Server_SwitchLight(bOn);
			if (!Arguments.Numbers.IsEmpty())
			{
				// Starts from the present data, so that fields not named in the command keep their
				// values. "light 80 in colour 2" sets the intensity to 0.8 and the slot to 1.
				FLightSourceControlData Data = Used.GetLightControlData();
				Data.Intensity = float(Arguments.Numbers[0] / 100.0);
				Data.ColorSlotIndex = FMath::RoundToInt32(Arguments.Numbers[1]) - 1;
				Calls.Server_SetLight(Data);
			}
		};
		// Only the switch state is waited for. Intensity and colour are sent, but not compared.
		const auto IsSet = [](const auto& Used) { return Used.IsLightEnabled() == bOn; };
		// The desk is tried first. If neither is open, the branch for the lamp gives the refusal.
		return FindOpen<AKRBuildableLightsControlPanel>(Pilot) ? Ask<AKRBuildableLightsControlPanel>(Pilot, Call, IsSet)
															   : Ask<AKRBuildableLightSource>(Pilot, Call, IsSet);
	}

	FObstacle MixLightColor(FPilot& Pilot, const FArguments& Arguments)
	{
		const TArray<double>& Numbers = Arguments.Numbers;
		const int32 Index = FMath::RoundToInt32(Numbers[0]) - 1;
		// Percent becomes a share of 1 for each channel, so 50 0 100 gives 0.5, 0 and 1. Alpha
		// keeps its default of 1.
		const FLinearColor Color(float(Numbers[1] / 100.0), float(Numbers[2] / 100.0), float(Numbers[3] / 100.0));
		const AKRBuildableSubsystem* const Buildables = AKRBuildableSubsystem::Get(&Pilot.GetWorld());
		// This check must come before the cast to uint8 below, which would turn -1, from colour 0,
		// into 255.
		if (!Buildables || !Buildables->GetBuildableLightColorSlots().IsValidIndex(Index))
		{
			return TEXT("There is no such colour.");
		}
		const auto Call = [&](UMachineCalls& Calls, const auto&) { Calls.Server_MixLightColor(uint8(Index), Color); };
		// The colour belongs to a slot that all lamps share, so the effect is read from the
		// subsystem and not from the open lamp or desk.
		const auto IsMixed = [Buildables, Index, Color](const auto&) { return Buildables->GetBuildableLightColorSlot(Index).Equals(Color); };
		return FindOpen<AKRBuildableLightsControlPanel>(Pilot) ? Ask<AKRBuildableLightsControlPanel>(Pilot, Call, IsMixed)
															   : Ask<AKRBuildableLightSource>(Pilot, Call, IsMixed);
	}

	// --- Creative buildings ---

	FObstacle SetSupply(FPilot& Pilot, const FArguments& Arguments)
	{
		const TSubclassOf<UKRItemDescriptor> Item = FindItemClass(Arguments.Text);
		if (!Item)
		{
			return NoItem;
		}
		// Takes the thing as AActor, so that one lambda fits both kinds of source. The conditions
		// below compare only the item, not the amount.
		const auto Call = [&](UMachineCalls& Calls, const AActor&) { Calls.Server_SetSupply(Item, float(Arguments.Numbers[0])); };
		return FindOpen<AKRBuildableCheatFluidSpawner>(Pilot)
			? Ask<AKRBuildableCheatFluidSpawner>(Pilot, Call, [Item](const AKRBuildableCheatFluidSpawner& Used) { return Used.GetResourceType() == Item; })
			: Ask<AKRBuildableCheatItemSpawner>(Pilot, Call, [Item](const AKRBuildableCheatItemSpawner& Used) { return Used.GetItemDescriptor() == Item; });
	}

	/** Makes a call for the open endless spring or drain. The condition takes either. */
	template<class CallType, class ConditionType> FObstacle AskSpringOrDrain(FPilot& Pilot, CallType Call, ConditionType HasEffect)
	{
		// Adapts a call that needs no thing to the two parameters that Ask passes.
		const auto Make = [Call](UMachineCalls& Calls, const AActor&) { Call(Calls); };
		return FindOpen<AKRBuildableCheatFluidSpawner>(Pilot) ? Ask<AKRBuildableCheatFluidSpawner>(Pilot, Make, HasEffect)
															  : Ask<AKRBuildableCheatFluidSink>(Pilot, Make, HasEffect);
	}

	template<bool bFlows> FObstacle SetFlowing(FPilot& Pilot, const FArguments&)
	{
		// Both classes have IsEnabled, so one generic condition is enough.
		return AskSpringOrDrain(
			Pilot, [](UMachineCalls& Calls) { Calls.Server_SetFlowing(bFlows); }, [](const auto& Used) { return Used.IsEnabled() == bFlows; });
	}

	FObstacle SetPressure(FPilot& Pilot, const FArguments& Arguments)
	{
		const float Pressure = float(Arguments.Numbers[0]);
		const auto HasPressure = [Pressure](const auto& Used)
		{
			// The parameter is a const reference, so the type compared must be one too; with the
			// bare class name the test would always fail. The branch not taken is discarded for
			// each class, so the spring needs no GetMinimumPressure and the drain no GetPressure.
			if constexpr (std::is_same_v<decltype(Used), const AKRBuildableCheatFluidSink&>)
			{
				return Used.GetMinimumPressure() == Pressure;
			}
			else
			{
				// The exact comparison relies on the building keeping the very float that was
				// sent. SetDrain relies on the same for its two values.
				return Used.GetPressure() == Pressure;
			}
		};
		return AskSpringOrDrain(Pilot, [Pressure](UMachineCalls& Calls) { Calls.Server_SetPressure(Pressure); }, HasPressure);
	}

	FObstacle SetDrain(FPilot& Pilot, const FArguments& Arguments)
	{
		const float Rate = float(Arguments.Numbers[0]), MinimumContent = float(Arguments.Numbers[1]);
		return Ask<AKRBuildableCheatFluidSink>(
			Pilot, [&](UMachineCalls& Calls, const AActor&) { Calls.Server_SetDrain(Rate, MinimumContent); },
			[=](const AKRBuildableCheatFluidSink& Used) { return Used.GetSinkRate() == Rate && Used.GetMinimumContent() == MinimumContent; });
	}

	// --- Belongings ---

	/** Makes a call for the first stack of an item that suits it, and waits until the inventory shows the change. */
	template<class CallType> FObstacle ChangeStack(FPilot& Pilot, const FString& ItemName, int32 MinItems, CallType Call)
	{
		UInventoryCalls* const Calls = Pilot.GetController().GetRemoteCallObjectOfClass<UInventoryCalls>();
		// Dereferenced without a check, so the character must have an inventory whenever a
		// belongings command runs.
		const UKRInventoryComponent& Inventory = *Pilot.GetCharacter().GetInventory();
		// Collects the size of each stack rather than a total, because a split moves items between
		// slots and leaves the total as it was. It fetches the inventory anew at each call and
		// refers to the pilot, who must therefore outlive the queued step.
		const auto GetSizes = [&Pilot]
		{
			TArray<FInventoryStack> Stacks;
			Pilot.GetCharacter().GetInventory()->GetInventoryStacks(Stacks);
			TArray<int32> Sizes;
			for (const FInventoryStack& Stack : Stacks)
			{
				Sizes.Add(Stack.NumItems);
			}
			return Sizes;
		};
		if (const FObstacle Obstacle = CheckInventoryWindow(Pilot); !Obstacle.IsEmpty())
		{
			return Obstacle;
		}
		// Without a call object the loop does not run at all, and the return below it then names
		// that cause instead of a missing stack.
		for (int32 Index = 0; Index < Inventory.GetSizeLinear() && Calls; ++Index)
		{
			const FInventoryStack& Stack = Inventory.GetStackFromIndex(Index);
			// Slots are searched in order and the first match is used, even if a later stack is
			// larger. A stack with fewer than MinItems is passed over.
			if (Stack.HasItems() && Stack.NumItems >= MinItems && UKRItemDescriptor::GetItemName(Stack.Item.ItemClass).ToString() == ItemName)
			{
				Call(*Calls, Index);
				Pilot.Then([GetSizes, Before = GetSizes()] { return Unless(GetSizes() != Before, NoAnswer); });
				return {};
			}
		}
		return Calls ? TEXT("The player carries no such stack.") : NoCalls;
	}

	FObstacle Split(FPilot& Pilot, const FArguments& Arguments)
	{
		// Asks for one item more than is split off, so that something stays behind: to split off
		// 4, a stack needs at least 5.
		return ChangeStack(Pilot, Arguments.Text, Arguments.GetCount() + 1,
			[&](UInventoryCalls& Calls, int32 Index) { Calls.Server_SplitStack(Index, Arguments.GetCount()); });
	}

	FObstacle Drop(FPilot& Pilot, const FArguments& Arguments)
	{
		return ChangeStack(Pilot, Arguments.Text, 1, [](UInventoryCalls& Calls, int32 Index) { Calls.Server_DropStack(Index); });
	}

	FObstacle Plant(FPilot& Pilot, const FArguments& Arguments)
	{
		// The plants are read from the class default object, so this check needs no call object
		// and comes before any search of the inventory.
		const auto& Plants = GetDefault<UInventoryCalls>()->mPlants;
		if (!Plants.Contains(FindItemClass(Arguments.Text)))
		{
			TArray<TSubclassOf<UKRItemDescriptor>> Seeds;
			Plants.GetKeys(Seeds);
			// Built from the keys of the same map, so the list in the refusal follows the check
			// when plants are added or removed.
			return TEXT("That does not grow, but these do: ")
				+ FString::JoinBy(Seeds, TEXT(", "), [](TSubclassOf<UKRItemDescriptor> Each) { return UKRItemDescriptor::GetItemName(Each).ToString(); });
		}
		return ChangeStack(Pilot, Arguments.Text, 1, [](UInventoryCalls& Calls, int32 Index) { Calls.Server_PlantItem(Index); });
	}

	FObstacle SortStorage(FPilot& Pilot, const FArguments&)
	{
		UInventoryCalls* const Calls = Pilot.GetController().GetRemoteCallObjectOfClass<UInventoryCalls>();
		if (Calls)
		{
			Calls->Server_SortCentralStorage();
		}
		// No step is queued, so success only means that the request was sent. A missing call
		// object is the one obstacle.
		return Unless(Calls, NoCalls);
	}

	FObstacle Fetch(FPilot& Pilot, const FArguments& Arguments)
	{
		UInventoryCalls* const Calls = Pilot.GetController().GetRemoteCallObjectOfClass<UInventoryCalls>();
		const AKRCentralStorageSubsystem* const Store = AKRCentralStorageSubsystem::Get(&Pilot.GetWorld());
		const TSubclassOf<UKRItemDescriptor> Item = FindItemClass(Arguments.Text);
		// The order matters: the store and the item are tested before the store is asked for its
		// count. An unknown item or a missing store gets the same answer as a store that holds too
		// few.
		if (!Calls || !Store || !Item || Store->GetNumItemsFromCentralStorage(Item) < Arguments.GetCount())
		{
			return Calls ? TEXT("The central storage does not hold so many.") : NoCalls;
		}
		const auto Count = [&Pilot, Item] { return Pilot.GetCharacter().GetInventory()->GetNumItems(Item); };
		Calls->Server_TakeFromCentralStorage(FItemAmount(Item, Arguments.GetCount()));
		Pilot.Then([Count, Wanted = Count() + Arguments.GetCount()] { return Unless(Count() >= Wanted, TEXT("Not all of them fit.")); });
		return {};
	}
}

TArray<FCommand> MakeMachineCommands()
{
	// In a pattern, each N becomes an entry of Numbers, in order, and ITEM becomes Text: "swallow
	// 5 above 2" gives 5 and 2. Patterns and handlers must change together. Two handlers serve
	// patterns with and without numbers, LimitFlow and SetLight<true>, and tell them apart by
	// whether Numbers is empty. "sort none" needs a lambda, because SetRules takes a list of rules
	// instead of arguments.
	return {
		{ TEXT("standby on"), TEXT("lets the open machine rest"), &SetStandby<true> },
		{ TEXT("standby off"), TEXT("lets the open machine work again"), &SetStandby<false> },
		{ TEXT("yield N"), TEXT("sets how much the open machine makes of its ingredients, in percent; more than 100 takes a shard"), &SetYield },
		{ TEXT("priority N"), TEXT("sets when the open load shedder goes off in an overload: the highest number first, 0 never"), &SetPriority },
		{ TEXT("sort none"), TEXT("removes the rules of the open sorter"), [](FPilot& Pilot, const FArguments&) { return SetRules(Pilot, {}); } },
		{ TEXT("sort to N ITEM"),
			TEXT("lets an item leave the open sorter through an output, counted from 1; also takes '*', 'Any Undefined', 'Overflow' and 'None'"), &AddRule,
			NoPatience },
		{ TEXT("limit flow to N"), TEXT("limits the flow through the open valve or pump, in cubic metres per second"), &LimitFlow },
		{ TEXT("limit flow no more"), TEXT("removes the limit of the open valve or pump"), &LimitFlow },
		{ TEXT("drain part"), TEXT("empties the open valve, pump or cistern"), &FlushPipes<false> },
		{ TEXT("drain network"), TEXT("empties the whole pipe network of the open valve, pump or cistern"), &FlushPipes<true> },
		{ TEXT("default exit N"), TEXT("leads the travellers of the open tube fork to one of its exits, counted from 1"), &SetExit },
		{ TEXT("light on"), TEXT("turns the open lamp on, or all lamps of the open lamp desk"), &SetLight<true> },
		{ TEXT("light off"), TEXT("turns the open lamp off, or all lamps of the open lamp desk"), &SetLight<false> },
		{ TEXT("light N in colour N"),
			TEXT("turns the open lamp on, or those of the lamp desk, with an intensity in percent and one of the colours, counted from 1"), &SetLight<true> },
		{ TEXT("mix colour N of N N N"),
			TEXT("changes one of the colours that all lamps offer, in percent of red, green and blue, while a lamp or lamp desk is open"), &MixLightColor },
		{ TEXT("supply N ITEM"), TEXT("sets what the open endless source gives, and how much; 0 means no limit"), &SetSupply },
		{ TEXT("swallow N above N"), TEXT("sets how much the open endless drain takes, and how much it leaves, in cubic metres"), &SetDrain },
		{ TEXT("pressure N"), TEXT("sets the pressure that the open endless spring gives, or that the drain needs, in metres"), &SetPressure },
		{ TEXT("flow on"), TEXT("opens the open endless spring or drain"), &SetFlowing<true> },
		{ TEXT("flow off"), TEXT("closes the open endless spring or drain"), &SetFlowing<false> },
		{ TEXT("split N ITEM"), TEXT("moves so many items of a stack to an empty slot"), &Split },
		{ TEXT("drop ITEM"), TEXT("lays a stack on the ground, where anybody can pick it up"), &Drop },
		{ TEXT("plant ITEM"), TEXT("plants one item, which grows for some days"), &Plant, NoPatience },
		{ TEXT("fetch N ITEM"), TEXT("takes items out of the central storage"), &Fetch },
		{ TEXT("sort storage"), TEXT("sorts the central storage, for all players"), &SortStorage },
	};
}
