// Ports that wait for a call must never miss one, or their machine stands still for ever.

#include "Buildables/KRBuildableConveyorBelt.h"
#include "Buildables/KRBuildableGeneratorFuel.h"
#include "Buildables/KRBuildableManufacturer.h"
#include "Buildables/KRBuildableSplitterSmart.h"
#include "Containers/StringConv.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Inventory/KRInventoryComponent.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Ports.h"
#include "Power/KRPowerConnectionComponent.h"
#include "SampleConstruction.h"
#include "SampleFactoryFixture.h"
#include "UObject/UObjectIterator.h"
#include "ValueOf.h"

// Plays the same random sequence twice, once with ports that wait for their call and once with
// ports that are asked in each frame, and expects the same records from both. This holds only
// while both plays draw the same random numbers in the same order, so nothing that depends on the
// way of asking may draw from Random.
class WaitingPorts : public FSampleFactoryFixture
{
public:
	/** Plays with the tinworks at random. Returns all that its buildings hold, every ten seconds, with exact places on the belts. */
	TArray<FString> PlayAtRandom(int32 PlaySeed, bool bAllAskInEachFrame)
	{
		// The seed and LastSeen are set afresh, since anything left over from the play before
		// would make two plays with one seed part ways.
		Random.Initialize(PlaySeed);
		LastSeen = nullptr;
		World = &OpenTinworks();
		TArray<FString> Records;
		for (int32 Frame = 1; Frame <= 120 * FramesPerSecond; ++Frame)
		{
			// One frame in 30 on average brings an action, so about 120 of them fall into the 3600
			// frames.
			if (Random.RandHelper(FramesPerSecond) == 0)
			{
				DoAnything();
			}
			if (bAllAskInEachFrame)
			{
				// A port that missed its call is asked here all the same, which makes this play
				// the measure for the other one.
				for (UKRFactoryConnectionComponent* const Port : TObjectRange<UKRFactoryConnectionComponent>())
				{
					Port->Factory_CallLinkedInput();
				}
			}
			Tick(1.f / FramesPerSecond);
			// Every 300th frame is recorded, which gives 12 rounds of records in a play.
			if (Frame % (10 * FramesPerSecond) == 0)
			{
				Describe(Records);
			}
		}
		// A restart may have replaced the world since it was opened, so the one that World points
		// to now is closed.
		CloseWorld(*World);
		return Records;
	}

private:
	static constexpr int32 FramesPerSecond = 30;

	// Draws one of the buildings of a type with equal chances. Dismantled ones can still be among
	// the actors for a while and are passed over. At least one must be left, as an empty list has
	// no element to return.
	template<class T> T* FindAny()
	{
		TArray<T*> All;
		for (T* const Each : TActorRange<T>(World->Get()))
		{
			if (!Each->GetIsDismantled())
			{
				All.Add(Each);
			}
		}
		return All[Random.RandHelper(All.Num())];
	}

	void DoAnything()
	{
		// The machine is drawn before the case is known, so each action uses up this random
		// number, even where the machine is not needed.
		AKRBuildableManufacturer* const Machine = FindAny<AKRBuildableManufacturer>();
		switch (Random.RandHelper(10))
		{
		case 0: Machine->SetIsProductionPaused(!Machine->IsProductionPaused()); break;
		case 1: ChangeRecipe(*Machine); break;
		case 7:
			// The port at the end of a run must also wake up when only a belt further up is renewed.
			if (AKRBuildableConveyorBelt* const Belt = FindAny<AKRBuildableConveyorBelt>(); Belt->GetLength() > 400.f)
			{
				// A belt of 500 is cut at 250; one of 400 or less stays whole and the action does
				// nothing.
				AKRBuildableConveyorBelt::Split(Belt, Belt->GetLength() / 2.f, true);
			}
			break;
		case 2: RenewBelt(*FindAny<AKRBuildableConveyorBelt>()); break;
		case 3: RenewMachine(*Machine); break;
		case 4: FillOrEmpty(*FindAny<AKRBuildable>()); break;
		case 5: FillOrEmpty(*Machine); break;
		case 6:
		{
			AKRBuildableGeneratorFuel* const Furnace = FindAny<AKRBuildableGeneratorFuel>();
			Furnace->SetIsProductionPaused(!Furnace->IsProductionPaused());
			break;
		}
		case 8: ChangeRules(*FindAny<AKRBuildableSplitterSmart>()); break;
		default:
			// The default is one case in ten and goes on once in six times, so one action in 60
			// restarts, about two in a play.
			if (Random.RandHelper(6) == 0)
			{
				// The pointer must follow to the world that goes on, because all later steps
				// search through it.
				World = &Restart(*World);
			}
		}
	}

	void ChangeRecipe(AKRBuildableManufacturer& Machine)
	{
		TArray<TSubclassOf<UKRRecipe>> Recipes;
		Machine.GetAvailableRecipes(Recipes);
		Machine.ClearInputInventoryItems();
		// The draw may hit the recipe that is already set; the input has been cleared even then.
		Machine.SetRecipe(Recipes[Random.RandHelper(Recipes.Num())]);
	}

	/** Sends what each rule names to any output. */
	void ChangeRules(AKRBuildableSplitterSmart& Sorter)
	{
		TArray<FSplitterSortRule> Rules = Sorter.GetSortRules();
		for (FSplitterSortRule& Rule : Rules)
		{
			// Outputs 0 to 2 are drawn for each rule on its own, so several rules may share one
			// output and another may get none.
			Rule.OutputIndex = Random.RandHelper(3);
		}
		Sorter.SetSortRules(Rules);
	}

	/** Fills each slot, or takes all out. What was seen last goes into the slots that are empty. */
	void FillOrEmpty(AKRBuildable& Building)
	{
		for (UKRInventoryComponent* const Inventory : TInlineComponentArray<UKRInventoryComponent*>(&Building))
		{
			for (int32 Slot = 0; Slot < Inventory->GetSizeLinear(); ++Slot)
			{
				if (Inventory->IsSomethingOnIndex(Slot))
				{
					// This outlives the call, so an item seen in one building can turn up in the
					// next one. A slot that holds something is topped up with its own item, as it
					// was seen just now.
					LastSeen = Inventory->GetStackFromIndex(Slot).Item.ItemClass;
				}
				if (Random.RandHelper(2) == 0)
				{
					if (Inventory->IsSomethingOnIndex(Slot))
					{
						Inventory->RemoveAllFromIndex(Slot);
					}
				}
				else if (LastSeen && Inventory->IsItemAllowed(LastSeen, Slot))
				{
					// Nothing is added until a first item has been seen, nor where the slot does
					// not allow it.
					Inventory->AddStackToIndex(Slot, FInventoryStack(1000, LastSeen), true);
				}
			}
		}
	}

	/** Dismantles a belt and lays a new one. */
	void RenewBelt(AKRBuildableConveyorBelt& Belt)
	{
		// Both partners and the recipe are read while the belt still stands. Both ends must be
		// connected, since the new belt is laid between these two ports.
		UKRFactoryConnectionComponent* const From = Belt.GetConnection0()->GetConnection();
		UKRFactoryConnectionComponent* const To = Belt.GetConnection1()->GetConnection();
		const TSubclassOf<UKRRecipe> Recipe = Belt.GetBuiltWithRecipe();
		IKRDismantleInterface::Execute_Dismantle(&Belt);
		// The factory runs for one frame with the gap, so the ports on both sides meet a missing
		// partner before the new belt comes.
		Tick(1.f / FramesPerSecond);
		SampleConstruction::BuildBelt(Recipe, *From, *To);
	}

	/** Dismantles a machine and builds another one in its place, with the same belts and wires. */
	void RenewMachine(AKRBuildableManufacturer& Machine)
	{
		// Only belts and wires are put back below, so a machine with pipes would lose them and is
		// left alone.
		if (Machine.FindComponentByClass<UKRPipeConnectionComponent>())
		{
			return;
		}
		// Ports are matched by name, which works because the new machine is built with the same
		// recipe. A port without a belt is stored with null and skipped later.
		TMap<FName, UKRFactoryConnectionComponent*> Partners;
		for (const UKRFactoryConnectionComponent* const Port : TInlineComponentArray<UKRFactoryConnectionComponent*>(&Machine))
		{
			Partners.Add(Port->GetFName(), Port->GetConnection());
		}
		TArray<UKRCircuitConnectionComponent*> Poles;
		Machine.FindComponentByClass<UKRPowerConnectionComponent>()->GetConnections(Poles);
		const TSubclassOf<UKRRecipe> Makes = Machine.GetCurrentRecipe();
		const TSubclassOf<UKRRecipe> Recipe = Machine.GetBuiltWithRecipe();
		const FTransform Place = Machine.GetActorTransform();
		IKRDismantleInterface::Execute_Dismantle(&Machine);
		Tick(1.f / FramesPerSecond);

		AKRBuildable& New = SampleConstruction::Build(*World->Get(), Recipe, Place, [](AKRBuildable&) {});
		CastChecked<AKRBuildableManufacturer>(&New)->SetRecipe(Makes);
		for (UKRFactoryConnectionComponent* const Port : TInlineComponentArray<UKRFactoryConnectionComponent*>(&New))
		{
			if (UKRFactoryConnectionComponent* const Partner = Partners.FindRef(Port->GetFName()))
			{
				// The output goes first in LinkPorts, so the direction of the new port decides the
				// order.
				Port->GetDirection() == EFactoryConnectionDirection::FCD_OUTPUT ? LinkPorts(Port, Partner) : LinkPorts(Partner, Port);
			}
		}
		for (UKRCircuitConnectionComponent* const Pole : Poles)
		{
			SampleConstruction::BuildWire(LoadContentClass(TEXT("Power/Recipe_TinWire")), *New.FindComponentByClass<UKRPowerConnectionComponent>(), *Pole);
		}
	}

	void Describe(TArray<FString>& Records) const
	{
		for (const AKRBuildable* const Building : TActorRange<AKRBuildable>(World->Get()))
		{
			FString Text = Building->GetClass()->GetName() + TEXT(" at ") + Building->GetActorLocation().ToString();
			for (const UKRInventoryComponent* const Inventory : TInlineComponentArray<UKRInventoryComponent*>(Building))
			{
				for (int32 Slot = 0; Slot < Inventory->GetSizeLinear(); ++Slot)
				{
					const FInventoryStack& Stack = Inventory->GetStackFromIndex(Slot);
					Text += FString::Printf(TEXT(" %i %s"), Stack.NumItems, *GetNameSafe(Stack.Item.ItemClass));
				}
			}
			if (const AKRBuildableConveyorBase* const Belt = Cast<AKRBuildableConveyorBase>(Building))
			{
				// Items on a belt are listed with their offsets. Nine digits tell even
				// neighbouring 32-bit floats apart, so a belt that stood still for a moment shows
				// up.
				for (const FConveyorBeltItem& Item : Belt->GetItems())
				{
					Text += FString::Printf(TEXT(" %s@%.9g"), *GetNameSafe(Item.Item.ItemClass), Item.Offset);
				}
			}
			// Records are compared by their index, so both plays must also go through the
			// buildings in the same order.
			Records.Add(MoveTemp(Text));
		}
	}

	FTestWorld* World = nullptr;
	TSubclassOf<UKRItemDescriptor> LastSeen;
};

TEST_F(WaitingPorts, MissNoItemWhateverThePlayersDo)
{
	// Two plays with neighbouring seeds: seed 0 gives plays 0 and 1.
	for (int32 PlaySeed = Seed; PlaySeed < Seed + 2; ++PlaySeed)
	{
		const TArray<FString> Called = PlayAtRandom(PlaySeed, false);
		const TArray<FString> Asking = PlayAtRandom(PlaySeed, true);
		// Equal counts come first, as the loop uses one index for both lists.
		ASSERT_EQ(Called.Num(), Asking.Num());
		for (int32 Index = 0; Index < Called.Num(); ++Index)
		{
			ASSERT_TRUE(Called[Index] == Asking[Index]) << "play " << PlaySeed << "\n"
														<< TCHAR_TO_UTF8(*Called[Index]) << "\n"
														<< TCHAR_TO_UTF8(*Asking[Index]);
		}
	}
}
