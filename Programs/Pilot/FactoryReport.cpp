/*
 * Turns the buildings and power circuits of a world into counts, given out as one text or as a
 * single number. The public functions walk the world afresh at each call and keep nothing between
 * calls. Names are collected in an FTally, which sorts them only when it writes its text.
 * CountAllBuildings joins the lightweight instance data with the building actors, and both the
 * text and CountBuildings draw on it, so they count by the same rules.
 */
#include "FactoryReport.h"

#include "Buildables/KRBuildableConveyorBase.h"
#include "Buildables/KRBuildableFactory.h"
#include "Buildables/KRBuildableLightSource.h"
#include "Debug/KRFactoryStats.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "Power/KRCircuitSubsystem.h"
#include "Power/KRPowerCircuit.h"
#include "Resources/KRItemDescriptor.h"

namespace
{
	/** Counts things by their names. */
	class FTally
	{
	public:
		void Add(const FString& Name)
		{
			// A new name starts at zero. FString keys ignore case, so names that differ only in
			// case share a row.
			++Counts.FindOrAdd(Name);
			++Total;
		}

		int32 GetCount(const FString& Name) const { return Counts.FindRef(Name); }

		/** Returns the title with the total, and below it a line for each name, the most frequent first. */
		FString Describe(const TCHAR* Title) const
		{
			// Sorts a copy, since the method is const. The second sort is stable, so equal counts
			// stay in alphabetical order: Smelter 3, Belt 5, Assembler 3 becomes Belt, Assembler,
			// Smelter.
			TMap<FString, int32> Rows = Counts;
			Rows.KeySort(TLess<FString>());
			Rows.ValueStableSort(TGreater<int32>());
			FString Text = FString::Printf(TEXT("%s: %d\n"), Title, Total);
			for (const TPair<FString, int32>& Row : Rows)
			{
				Text += FString::Printf(TEXT("%6d %s\n"), Row.Value, *Row.Key);
			}
			return Text;
		}

	private:
		TMap<FString, int32> Counts;
		int32 Total = 0;
	};

	FString GetBuildingName(const UClass* Class)
	{
		// Reads the name from the class default object, because lightweight buildings are known
		// here only by their class.
		const FText& Name = Class->GetDefaultObject<AKRBuildable>()->mDisplayName;
		return Name.IsEmpty() ? Class->GetName() : Name.ToString();
	}

	void AddLightweightBuildings(UWorld& World, FTally& Buildings)
	{
		const AKRLightweightBuildableSubsystem* Subsystem = AKRLightweightBuildableSubsystem::Get(&World);
		if (!Subsystem)
		{
			return;
		}
		for (const auto& OfClass : Subsystem->GetAllRuntimeInstanceData())
		{
			const FString Name = GetBuildingName(OfClass.Key);
			for (const FRuntimeBuildableInstanceData& Lightweight : OfClass.Value)
			{
				if (Lightweight.HasRecipe())
				{
					Buildings.Add(Name);
				}
			}
		}
	}

	FTally CountAllBuildings(UWorld& World)
	{
		FTally Buildings;
		AddLightweightBuildings(World, Buildings);
		for (const AKRBuildable* Building : FFactoryStatHelpers::GetBuildings(&World))
		{
			if (!Building->GetIsLightweightTemporary()) // A temporary stands for a lightweight, which has been counted.
			{
				Buildings.Add(GetBuildingName(Building->GetClass()));
			}
		}
		return Buildings;
	}

	const TCHAR* DescribeMachine(const AKRBuildableFactory& Machine)
	{
		// Power is tested first, so "waiting" is said only of a machine that has power.
		if (!Machine.HasPower())
		{
			return TEXT("without power");
		}
		return Machine.IsProducing() ? TEXT("working") : TEXT("waiting");
	}

	const TCHAR* DescribeCircuit(const UKRPowerCircuit& Circuit)
	{
		// The fuse is tested first, so a blown one is not reported as a mere lack of power.
		if (Circuit.IsFuseTriggered())
		{
			return TEXT("with a blown fuse");
		}
		return Circuit.HasPower() ? TEXT("with power") : TEXT("without power");
	}

	TArray<const UKRPowerCircuit*> GetPowerCircuits(UWorld& World)
	{
		TArray<const UKRPowerCircuit*> Circuits;
		if (const AKRCircuitSubsystem* Subsystem = AKRCircuitSubsystem::Get(&World))
		{
			for (const auto& Entry : Subsystem->GetCircuits())
			{
				// The cast drops circuits of other kinds, and null entries too.
				if (const UKRPowerCircuit* Circuit = Cast<UKRPowerCircuit>(Entry.Value))
				{
					Circuits.Add(Circuit);
				}
			}
		}
		return Circuits;
	}

	FTally CountCircuits(UWorld& World)
	{
		FTally Circuits;
		for (const UKRPowerCircuit* Circuit : GetPowerCircuits(World))
		{
			// The whole text is the key, so circuits in the same state whose limits round alike
			// share a row: 30.01 and 30.04 MW are both counted under 30.0 MW.
			Circuits.Add(FString::Printf(TEXT("%s, for machines that draw up to %.1f MW"), DescribeCircuit(*Circuit), Circuit->GetMaximumPowerConsumption()));
		}
		return Circuits;
	}
}

FString DescribeFactory(UWorld& World)
{
	FTally Items, Machines;
	for (const AKRBuildable* Building : FFactoryStatHelpers::GetBuildings(&World))
	{
		// Conveyors are caught first, so they add their items and are not counted as machines.
		if (const AKRBuildableConveyorBase* Conveyor = Cast<AKRBuildableConveyorBase>(Building))
		{
			for (const FConveyorBeltItem& OnBelt : Conveyor->GetItems())
			{
				Items.Add(UKRItemDescriptor::GetItemName(OnBelt.Item.ItemClass).ToString());
			}
		}
		else if (const AKRBuildableFactory* Machine = Cast<AKRBuildableFactory>(Building); Machine && Machine->RunsOnPower())
		{
			Machines.Add(DescribeMachine(*Machine));
		}
	}
	return CountAllBuildings(World).Describe(TEXT("Buildings")) + Items.Describe(TEXT("Items on belts")) + Machines.Describe(TEXT("Machines that need power"))
		+ CountCircuits(World).Describe(TEXT("Power circuits"));
}

int32 CountBuildings(UWorld& World, const FString& Name) { return CountAllBuildings(World).GetCount(Name); }

int32 CountWorkingMachines(UWorld& World, const FString& Name)
{
	int32 Count = 0;
	for (const AKRBuildable* Building : FFactoryStatHelpers::GetBuildings(&World))
	{
		const AKRBuildableFactory* Machine = Cast<AKRBuildableFactory>(Building);
		const AKRBuildableLightSource* Lamp = Cast<AKRBuildableLightSource>(Building);
		// If both casts fail, this is false, and the building is not counted whatever its name.
		const bool bWorks = (Machine && Machine->IsProducing()) || (Lamp && Lamp->IsLit());
		Count += bWorks && GetBuildingName(Building->GetClass()) == Name ? 1 : 0;
	}
	return Count;
}

int32 CountBlownFuses(UWorld& World)
{
	int32 Count = 0;
	for (const UKRPowerCircuit* Circuit : GetPowerCircuits(World))
	{
		Count += Circuit->IsFuseTriggered() ? 1 : 0;
	}
	return Count;
}
