#include "Buildables/KRBuildableCheatFluidSink.h"
#include "Buildables/KRBuildableCheatItemSink.h"
#include "Buildables/KRBuildableConveyorAttachment.h"
#include "Buildables/KRBuildableDroneStation.h"
#include "Buildables/KRBuildableManufacturer.h"
#include "Buildables/KRBuildablePipeReservoir.h"
#include "Buildables/KRBuildableSplitterSmart.h"
#include "Buildables/KRBuildableWidgetSign.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Drones/KRDroneStationInfo.h"
#include "Inventory/KRCrate.h"
#include "Inventory/KRInventoryComponent.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "PlayerReports.h"
#include "Progression/KRRecipe.h"
#include "Railroad/KRRailroadVehicle.h"
#include "Railroad/KRTrain.h"
#include "Resources/KRItemDescriptor.h"
#include "Windows.h"

namespace
{
	/** Returns the inventory of a thing that has the first of these names, or null. The names are part of the save format. */
	UKRInventoryComponent* FindInventory(AActor* Thing, std::initializer_list<const TCHAR*> Names)
	{
		if (!Thing || Thing->IsA<AKRBuildableConveyorAttachment>())
		{
			return nullptr; // The window of a splitter shows its rules, but not the items that are passing through it.
		}
		for (const TCHAR* const Name : Names)
		{
			if (UKRInventoryComponent* const Inventory = FindObjectFast<UKRInventoryComponent>(Thing, Name))
			{
				return Inventory;
			}
		}
		return nullptr;
	}
}

UKRInventoryComponent* FindInput(AActor* Thing)
{
	if (const AKRCrate* const Crate = Cast<AKRCrate>(Thing))
	{
		return Crate->GetInventory(); // The server makes it during play, so a client does not know its name.
	}
	return FindInventory(Thing, { TEXT("InputInventory"), TEXT("StorageInventory"), TEXT("Inventory"), TEXT("FuelInventory") });
}

UKRInventoryComponent* FindOutput(AActor* Thing)
{
	UKRInventoryComponent* const Output = FindInventory(
		Thing, { TEXT("OutputInventory"), TEXT("CouponInventory"), TEXT("ShopInventory"), TEXT("CalendarInventory"), TEXT("Inventory2") });
	return Output ? Output : FindInput(Thing);
}

UKRInventoryComponent* FindTank(AActor* Thing) { return FindInventory(Thing, { TEXT("FuelInventory") }); }

namespace
{
	/** Returns why the drone of a port keeps the place where it stands, or null if it does not. */
	const TCHAR* FindReasonToStay(const AKRDroneStationInfo& Port)
	{
		switch (Port.GetDroneStatus())
		{
		case EDroneStatus::EDS_NOT_ENOUGH_FUEL: return TEXT("has not enough fuel to leave");
		case EDroneStatus::EDS_CANNOT_UNLOAD: return TEXT("has no room to unload");
		case EDroneStatus::EDS_DOCKED:
		case EDroneStatus::EDS_LOADING: return Port.GetPairedStation() ? nullptr : TEXT("has no destination");
		default: return nullptr;
		}
	}

	/** Tells what the drone of a port does, and who waits for whom. */
	FString DescribeDrones(const AKRBuildableDroneStation& Port)
	{
		const AKRDroneStationInfo* const Info = Port.GetInfo();
		if (!Info || Info->GetDroneStatus() == EDroneStatus::EDS_NO_DRONE)
		{
			return TEXT(" It has no drone.");
		}
		const bool bIsOnItsWay = Info->GetDroneStatus() == EDroneStatus::EDS_EN_ROUTE;
		const TCHAR* const Reason = FindReasonToStay(*Info);
		FString Text = FString::Printf(TEXT(" Its drone %s."), Reason ? Reason : bIsOnItsWay ? TEXT("is on its way") : TEXT("is at a port"));
		const AKRDroneStationInfo* const Other = bIsOnItsWay ? Info->GetPairedStation() : nullptr;
		if (const TCHAR* const ReasonOfOther = Other ? FindReasonToStay(*Other) : nullptr)
		{
			Text += FString::Printf(TEXT(" Where it flies to, it has to wait: the drone of that port %s."), ReasonOfOther);
		}
		return Text + (Port.HasDronesInQueue() ? TEXT(" Another drone waits until the place is free.") : TEXT(""));
	}

	/** Tells why a train that drives itself does not get on; empty if it does, or if somebody drives it. */
	FString DescribeTrain(const AKRTrain& Train)
	{
		if (Train.GetTrainStatus() == ETrainStatus::TS_Derailed)
		{
			return TEXT(" The train is derailed.");
		}
		switch (Train.IsSelfDrivingEnabled() ? Train.GetSelfDrivingError() : ESelfDrivingLocomotiveError::SDLE_NoError)
		{
		case ESelfDrivingLocomotiveError::SDLE_NoError: return {};
		case ESelfDrivingLocomotiveError::SDLE_NoPower: return TEXT(" The train has no power.");
		case ESelfDrivingLocomotiveError::SDLE_NoTimeTable: return TEXT(" The train has no time table.");
		case ESelfDrivingLocomotiveError::SDLE_LongWaitAtSignal: return TEXT(" The train has waited long at a lamp.");
		case ESelfDrivingLocomotiveError::SDLE_StationUnreachableWithSignals: return TEXT(" Lamps that face the other way bar the train from its next stop.");
		default: return TEXT(" No track leads the train to its next stop.");
		}
	}

	/** Returns the texts of a sign, each with the name by which 'write' knows it. */
	FString ReadSign(const AKRBuildableWidgetSign& Sign)
	{
		FPrefabSignData Content;
		Sign.GetSignPrefabData(Content);
		TArray<FString> Texts;
		for (const auto& [Element, Text] : Content.TextElementData)
		{
			Texts.Add(FString::Printf(TEXT("%s: %s"), *Element, *Text));
		}
		return Texts.IsEmpty() ? FString(TEXT("The sign has no text.")) : FString::Join(Texts, TEXT("\n"));
	}

	/** Returns the rules of a sorter, as 'sort to' takes them. */
	FString DescribeRules(const AKRBuildableSplitterSmart& Sorter)
	{
		const auto DescribeRule = [](const FSplitterSortRule& Rule)
		{ return FString::Printf(TEXT("to %d %s"), Rule.OutputIndex + 1, *UKRItemDescriptor::GetItemName(Rule.ItemClass).ToString()); };
		return Sorter.GetNumSortRules() > 0 ? FString::JoinBy(Sorter.GetSortRules(), TEXT(", "), DescribeRule) : FString(TEXT("nothing"));
	}

	/** Tells what a machine makes, and how fast. */
	FString DescribeWork(const AKRBuildableManufacturer& Machine)
	{
		const TSubclassOf<UKRRecipe> Recipe = Machine.GetCurrentRecipe();
		return !Recipe ? FString(TEXT(" It has no recipe."))
					   : FString::Printf(TEXT(" It makes %s at %d %%."), *UKRRecipe::GetRecipeName(Recipe).ToString(),
							 FMath::RoundToInt32(Machine.GetPendingPotential() * 100.f));
	}

	/** Names the ports to which nothing is joined. A belt that only touches the machine is not joined either, as when the machine was built anew. */
	FString DescribeFreePorts(const AActor& Thing)
	{
		TArray<FString> Free;
		for (const UKRConnectionComponent* const Port : TInlineComponentArray<UKRConnectionComponent*>(&Thing))
		{
			const UKRFactoryConnectionComponent* const BeltPort = Cast<UKRFactoryConnectionComponent>(Port);
			const UKRPipeConnectionComponentBase* const PipePort = Cast<UKRPipeConnectionComponentBase>(Port);
			if ((BeltPort && !BeltPort->IsConnected()) || (PipePort && !PipePort->IsConnected()))
			{
				const FVector Place = Port->GetComponentLocation();
				Free.Add(FString::Printf(
					TEXT("%s at %d %d %d"), *Port->GetName(), FMath::RoundToInt32(Place.X), FMath::RoundToInt32(Place.Y), FMath::RoundToInt32(Place.Z)));
			}
		}
		return Free.IsEmpty() ? FString() : FString::Printf(TEXT(" Nothing is joined to %s."), *FString::Join(Free, TEXT(", ")));
	}
}

FObstacle ReportContents(FPilot& Pilot, const FArguments&)
{
	AActor* const Thing = FindOpen<AActor>(Pilot);
	if (!Thing)
	{
		return TEXT("Nothing is open.");
	}
	if (const AKRBuildableWidgetSign* const Sign = Cast<AKRBuildableWidgetSign>(Thing))
	{
		Pilot.Print(ReadSign(*Sign));
		return {};
	}
	const UKRInventoryComponent* const Input = FindInput(Thing);
	const UKRInventoryComponent* const Output = FindOutput(Thing);
	const AKRBuildablePipeReservoir* const Cistern = Cast<AKRBuildablePipeReservoir>(Thing);
	const FString Contents = Cistern
		? DescribeAmounts({ FItemAmount(Cistern->GetFluidDescriptor(), FMath::RoundToInt32(Cistern->GetFluidContent()) * int32(FFluidBox::ItemsPerVolume)) })
		: DescribeInventory(Input ? Input : Output);
	FString Text = FString::Printf(TEXT("%s holds %s."), *GetThingName(Thing), *Contents);
	if (Input && Output && Input != Output)
	{
		Text += FString::Printf(TEXT(" It gives out %s."), *DescribeInventory(Output));
	}
	if (const AKRBuildableFactory* const Machine = Cast<AKRBuildableFactory>(Thing); Machine && Machine->RunsOnPower())
	{
		Text += Machine->IsProducing() ? TEXT(" It works.") : Machine->HasPower() ? TEXT(" It waits.") : TEXT(" It has no power.");
	}
	if (const AKRBuildableManufacturer* const Maker = Cast<AKRBuildableManufacturer>(Thing))
	{
		Text += DescribeWork(*Maker);
	}
	Text += DescribeFreePorts(*Thing);
	if (const AKRBuildableDroneStation* const Port = Cast<AKRBuildableDroneStation>(Thing))
	{
		Text += DescribeDrones(*Port);
	}
	if (const AKRRailroadVehicle* const Vehicle = Cast<AKRRailroadVehicle>(Thing); Vehicle && Vehicle->GetTrain())
	{
		Text += DescribeTrain(*Vehicle->GetTrain());
	}
	if (const AKRBuildableSplitterSmart* const Sorter = Cast<AKRBuildableSplitterSmart>(Thing))
	{
		Text += FString::Printf(TEXT(" It sorts %s."), *DescribeRules(*Sorter));
	}
	if (const AKRBuildableCheatItemSink* const Drain = Cast<AKRBuildableCheatItemSink>(Thing))
	{
		Text += FString::Printf(TEXT(" It has swallowed %d items."), Drain->GetTotalItemsSunk());
	}
	if (const AKRBuildableCheatFluidSink* const Drain = Cast<AKRBuildableCheatFluidSink>(Thing))
	{
		Text += FString::Printf(TEXT(" It swallows %.2f m³/s."), Drain->GetMeasuredSinkRate());
	}
	Pilot.Print(Text);
	return {};
}
