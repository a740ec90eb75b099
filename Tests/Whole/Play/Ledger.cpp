/*
 * Keeps books on the items in a world, to show that play neither loses nor creates them. Count
 * adds up what it finds by item name, and treats spent items as still present in the buildings and
 * schematics they paid for. Open stores such a count as Expected; Watch and BookCrafts record what
 * rightly changes it; Balances applies the recorded changes to a copy and compares that with a new
 * count. LimitNodes has to run before Open, or its stock shows up as a surplus.
 */
#include "Ledger.h"

#include "Buildables/KRBuildableConveyorBase.h"
#include "Buildables/KRBuildableDroneStation.h"
#include "Buildables/KRBuildableGeneratorFuel.h"
#include "Buildables/KRBuildableManufacturer.h"
#include "Buildables/KRBuildablePortal.h"
#include "Buildings.h"
#include "Containers/StringConv.h"
#include "EngineUtils.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRItemPickup.h"
#include "Pipes/KRFluidBox.h"
#include "Pipes/KRFluidIntegrantInterface.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRStartingPod.h"
#include "Resources/KRResourceDescriptor.h"
#include "Resources/KRResourceNode.h"
#include "SetValue.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "World/KRDropPod.h"

namespace
{
	using FTotals = TMap<FString, double>;

	/** The one fluid that is piped. */
	const TCHAR* const Oil = TEXT("Lamp Oil");

	// Totals are keyed by display name, so classes that share a name share an entry. A null item
	// adds nothing.
	void Add(FTotals& Totals, UClass* Item, double Num)
	{
		if (Item)
		{
			Totals.FindOrAdd(UKRItemDescriptor::GetItemName(Item).ToString()) += Num;
		}
	}

	void Add(FTotals& Totals, const TArray<FItemAmount>& Amounts, int32 Factor = 1)
	{
		for (const FItemAmount& Each : Amounts)
		{
			Add(Totals, Each.ItemClass, Each.Amount * Factor);
		}
	}

	void Add(FTotals& Totals, const TArray<FInventoryStack>& Stacks)
	{
		for (const FInventoryStack& Stack : Stacks)
		{
			Add(Totals, Stack.Item.ItemClass, Stack.NumItems);
		}
	}

	// Takes ingredients out and puts products in. For a recipe of 3 ore to 1 plate, 4 times gives
	// 12 ore less and 4 plates more.
	void Convert(FTotals& Totals, const TCHAR* Recipe, int32 Times)
	{
		Add(Totals, UKRRecipe::GetIngredients(LoadContentClass(Recipe)), -Times);
		Add(Totals, UKRRecipe::GetProducts(LoadContentClass(Recipe)), Times);
	}

	void AddFluid(FTotals& Totals, UObject* Object)
	{
		if (IKRFluidIntegrantInterface* const Integrant = Cast<IKRFluidIntegrantInterface>(Object); Integrant && Integrant->GetFluidBox())
		{
			// Content is scaled to litres, so 0.25 counts as 250.
			Totals.FindOrAdd(Oil) += Integrant->GetFluidBox()->Content * 1000.0;
		}
	}

	void AddContents(FTotals& Totals, AActor& Actor)
	{
		AddFluid(Totals, &Actor);
		for (UActorComponent* const Component : Actor.GetComponents())
		{
			AddFluid(Totals, Component);
			if (const UKRInventoryComponent* const Inventory = Cast<UKRInventoryComponent>(Component))
			{
				TArray<FInventoryStack> Stacks;
				Inventory->GetInventoryStacks(Stacks);
				Add(Totals, Stacks);
			}
		}
		if (const AKRBuildableConveyorBase* const Conveyor = Cast<AKRBuildableConveyorBase>(&Actor))
		{
			for (const FConveyorBeltItem& OnBelt : Conveyor->GetItems())
			{
				Add(Totals, OnBelt.Item.ItemClass, 1);
			}
		}
		else if (const AKRItemPickup* const Pickup = Cast<AKRItemPickup>(&Actor))
		{
			Add(Totals, TArray{ Pickup->GetPickupItems() });
		}
		else if (AKRResourceNode* const Node = Cast<AKRResourceNode>(&Actor))
		{
			// What is left in a node counts as items, so mining only moves them and leaves the
			// total alone.
			Add(Totals, Node->GetResourceClass(), ValueOf<int32>(Node, TEXT("mResourcesLeft")));
		}
		else if (Actor.IsA<AKRStartingPod>())
		{
			TArray<FInventoryStack> Plates;
			// The refund counts while the pod still stands, so taking it apart changes no total.
			IKRDismantleInterface::Execute_GetDismantleRefund(&Actor, Plates, false);
			Add(Totals, Plates);
		}
	}

	/** Returns the inventory from which a thing burns its fuel, or null. A drone burns what its station holds. */
	UKRInventoryComponent* FindTank(AActor* Thing)
	{
		const AKRBuildableGeneratorFuel* const Generator = Cast<AKRBuildableGeneratorFuel>(Thing);
		const AKRBuildablePortal* const Portal = Cast<AKRBuildablePortal>(Thing);
		const AKRBuildableDroneStation* const Port = Cast<AKRBuildableDroneStation>(Thing);
		const AKRWheeledVehicle* const Truck = Cast<AKRWheeledVehicle>(Thing);
		return Generator ? Generator->GetFuelInventory()
			: Portal     ? Portal->GetFuelInventory()
			: Port       ? Port->GetFuelInventory()
			: Truck      ? Truck->GetFuelInventory()
						 : nullptr;
	}

	void AddBuildingCosts(FTotals& Totals, UWorld* World)
	{
		for (TActorIterator<AKRBuildable> It(World); It; ++It)
		{
			// The items of a dismantled building have gone back as its refund, and a lightweight
			// temporary stands for an instance that the second loop counts; either would be
			// counted twice.
			if (It->GetBuiltWithRecipe() && !It->GetIsDismantled() && !It->GetIsLightweightTemporary())
			{
				// An ingredient of 2 with a multiplier of 3 counts as 6.
				Add(Totals, UKRRecipe::GetIngredients(It->GetBuiltWithRecipe()), It->GetDismantleRefundReturnsMultiplier());
				Add(Totals, FFactoryCustomizationData::GetCustomizationRefunds(World, It->GetCustomizationData_Native(), nullptr, It->GetBuiltWithRecipe()));
			}
		}
		for (const auto& OfClass : AKRLightweightBuildableSubsystem::Get(World)->GetAllRuntimeInstanceData())
		{
			for (const FRuntimeBuildableInstanceData& Lightweight : OfClass.Value)
			{
				if (Lightweight.HasRecipe())
				{
					Add(Totals, UKRRecipe::GetIngredients(Lightweight.BuiltWithRecipe));
					Add(Totals, FFactoryCustomizationData::GetCustomizationRefunds(World, Lightweight.CustomizationData, nullptr, Lightweight.BuiltWithRecipe));
				}
			}
		}
	}

	FTotals Count(UWorld* World, bool bIsBuildingFree)
	{
		FTotals Totals;
		for (TActorIterator<AActor> It(World); It; ++It)
		{
			AddContents(Totals, **It);
		}
		// Where building is free no items went into it, so counting its costs would show a
		// surplus.
		if (!bIsBuildingFree)
		{
			AddBuildingCosts(Totals, World);
		}

		TArray<TSubclassOf<UKRSchematic>> Purchased;
		AKRSchematicManager::Get(World)->GetAllPurchasedSchematics(Purchased);
		for (const TSubclassOf<UKRSchematic>& Schematic : Purchased)
		{
			Add(Totals, UKRSchematic::GetCost(Schematic));
		}
		return Totals;
	}
}

void FLedger::LimitNodes(UWorld* World)
{
	constexpr int32 Stock = 1000000;
	for (TActorIterator<AKRResourceNode> It(World); It; ++It)
	{
		SetValue(*It, TEXT("mAmount"), EResourceAmount::RA_Rich);
		// Stocked once only, because a refill on a later call would add resources that Expected
		// does not hold.
		if (!bHasStockedNodes)
		{
			SetValue(*It, TEXT("mResourcesLeft"), Stock);
		}
	}
	bHasStockedNodes = true;
}

void FLedger::Open(UWorld* World, bool bInIsBuildingFree)
{
	bIsBuildingFree = bInIsBuildingFree;
	Expected = Count(World, bIsBuildingFree);
}

// Call it again whenever machines or loot may have appeared: what is already known is skipped, and
// what a machine makes before it is watched goes uncounted.
void FLedger::Watch(UWorld* World)
{
	// The delegate holds a share of the counter, which thus lives as long as either side needs it.
	// The lock keeps two callbacks from changing the map at once.
	const auto CountInto = [](std::shared_ptr<FItemCounter> Counter)
	{
		return [Counter](TSubclassOf<UKRItemDescriptor> Item, int32 Num, UKRInventoryComponent*)
		{
			const std::lock_guard Guard(Counter->Lock);
			Counter->Counts.FindOrAdd(Item->GetFName()) += Num;
		};
	};

	for (TActorIterator<AKRItemPickup> It(World); It; ++It)
	{
		if (It->GetOwner() && It->GetOwner()->IsA<AKRDropPod>() && !BookedLoot.Contains(It->GetFName()))
		{
			BookedLoot.Add(It->GetFName());
			Add(Expected, TArray{ It->GetPickupItems() });
		}
	}
	for (TActorIterator<AActor> It(World); It; ++It)
	{
		const AKRBuildableManufacturer* const Machine = Cast<AKRBuildableManufacturer>(*It);
		UKRInventoryComponent* const Tank = FindTank(*It);
		if ((!Machine && !Tank) || Watched.Contains(*It))
		{
			continue;
		}
		Watched.Add(*It);
		if (Machine)
		{
			Machine->GetOutputInventory()->OnItemAddedNativeDelegate.AddLambda(CountInto(Made));
		}
		else
		{
			Tank->OnItemRemovedNativeDelegate.AddLambda(CountInto(Burnt));
		}
	}
}

int32 FLedger::GetNumSmelted() const { return Made->Counts.FindRef(TEXT("Desc_TinPlate_C")); }

// Changes Expected for good. It is for crafts that no watched machine reports, or Balances would
// convert them a second time.
void FLedger::BookCrafts(const TCHAR* Recipe, int32 NumCrafts) { Convert(Expected, Recipe, NumCrafts); }

testing::AssertionResult FLedger::Balances(UWorld* World)
{
	// The counters keep running between calls, so applying them to Expected itself would book the
	// same items again each time.
	FTotals Due = Expected;
	for (const TCHAR* const Recipe : { TEXT("Machines/Recipe_CastTinPlate"), TEXT("Generators/Recipe_Peat") })
	{
		const FItemAmount Product = UKRRecipe::GetProducts(LoadContentClass(Recipe))[0];
		// Turns pieces into crafts: 12 pieces at 2 a craft make 6.
		Convert(Due, Recipe, Made->Counts.FindRef(Product.ItemClass->GetFName()) / Product.Amount);
	}
	for (const TCHAR* const Fuel : { TEXT("Lignite"), TEXT("Peat") })
	{
		Add(Due, LoadContentClass(FString(TEXT("Generators/Desc_")) + Fuel), -Burnt->Counts.FindRef(*FString::Printf(TEXT("Desc_%s_C"), Fuel)));
	}

	FTotals Surplus = Count(World, bIsBuildingFree);
	for (const TPair<FString, double>& Each : Due)
	{
		// FindOrAdd also brings in items that are due but found nowhere: 3 due and none found
		// gives -3.
		Surplus.FindOrAdd(Each.Key) -= Each.Value;
	}
	FString Faults;
	for (const TPair<FString, double>& Each : Surplus)
	{
		constexpr double LitresLostToRounding = 5.0;
		// Solid items are whole numbers and must match exactly; only the piped fluid may drift a
		// little.
		if (FMath::Abs(Each.Value) > (Each.Key == Oil ? LitresLostToRounding : 0.0))
		{
			Faults += FString::Printf(TEXT("%s is off by %.1f. "), *Each.Key, Each.Value);
		}
	}
	return Faults.IsEmpty() ? testing::AssertionSuccess() : testing::AssertionFailure() << TCHAR_TO_UTF8(*Faults);
}
