#include "Contents.h"

#include "Buildables/KRBuildableCheatFluidSink.h"
#include "Buildables/KRBuildableCheatItemSink.h"
#include "Buildables/KRBuildableCircuitSwitch.h"
#include "Buildables/KRBuildableConveyorAttachment.h"
#include "Buildables/KRBuildableConveyorBase.h"
#include "Buildables/KRBuildableDockingStation.h"
#include "Buildables/KRBuildableDroneStation.h"
#include "Buildables/KRBuildableFrackingExtractor.h"
#include "Buildables/KRBuildableGeneratorFuel.h"
#include "Buildables/KRBuildableLightSource.h"
#include "Buildables/KRBuildableLightsControlPanel.h"
#include "Buildables/KRBuildableManufacturer.h"
#include "Buildables/KRBuildablePipeReservoir.h"
#include "Buildables/KRBuildablePipelinePump.h"
#include "Buildables/KRBuildablePortal.h"
#include "Buildables/KRBuildableRailroadSignal.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "Buildables/KRBuildableTrainPlatformCargo.h"
#include "Buildables/KRBuildableSplitterSmart.h"
#include "Buildables/KRBuildableWidgetSign.h"
#include "Buildables/KRCentralStorageContainer.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Drones/KRDroneStationInfo.h"
#include "EngineUtils.h"
#include "Inventory/KRCrate.h"
#include "Inventory/KRInventoryComponent.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "PlayerReports.h"
#include "Power/KRPowerCircuit.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Progression/KRRecipe.h"
#include "Railroad/KRRailroadTimeTable.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Railroad/KRRailroadVehicle.h"
#include "Railroad/KRRailroadVehicleMovementComponent.h"
#include "Railroad/KRTrain.h"
#include "Resources/KRItemDescriptor.h"
#include "WheeledVehicles/KRDockingStationInfo.h"
#include "WheeledVehicles/KRSplinePathMovementComponent.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"
#include "World/KRDropPod.h"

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

FString DescribeFuels(AActor* Thing)
{
	AKRBuildableGeneratorFuel* const Generator = Cast<AKRBuildableGeneratorFuel>(Thing);
	const auto GetName = [](TSubclassOf<UKRItemDescriptor> Fuel) { return UKRItemDescriptor::GetItemName(Fuel).ToString(); };
	const FString Fuels = Generator ? FString::JoinBy(Generator->GetAvailableFuelClasses(nullptr), TEXT(" or "), GetName) : FString();
	return Fuels.IsEmpty() ? FString() : FString::Printf(TEXT(" It burns %s."), *Fuels);
}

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

	/** Returns why a lamp never turns green, or null if it can. */
	const TCHAR* FindFault(const AKRBuildableRailroadSignal& Lamp)
	{
		switch (Lamp.GetBlockValidation())
		{
		case ERailroadBlockValidation::RBV_NoExitSignals: return TEXT("no lamp leads out of the tracks behind it");
		case ERailroadBlockValidation::RBV_ContainsLoop: return TEXT("the tracks behind it join or touch those before it, before another lamp comes");
		case ERailroadBlockValidation::RBV_ContainsMixedEntrySignals: return TEXT("lamps of both kinds lead onto the tracks behind it");
		case ERailroadBlockValidation::RBV_ContainsStation: return TEXT("there is a station behind it, which takes a Guard Lamp");
		default: return nullptr;
		}
	}

	/** Tells of the nearest faulty lamp, which lets no train pass. A train may wait for it far away, at an earlier lamp. The text is empty if no lamp near by is faulty. */
	FString DescribeFaultyLamp(const AKRRailroadVehicle& Vehicle)
	{
		FString Text;
		double Nearest = 50000.0;
		for (TActorIterator<AKRBuildableRailroadSignal> It(Vehicle.GetWorld()); It; ++It)
		{
			const double Distance = It->GetDistanceTo(&Vehicle);
			if (const TCHAR* const Fault = Distance < Nearest ? FindFault(**It) : nullptr)
			{
				Nearest = Distance;
				Text = FString::Printf(TEXT(" The %s at %s never lets a train pass: %s."), *GetThingName(*It), *DescribePlace(It->GetActorLocation()), Fault);
			}
		}
		return Text;
	}

	/** Tells what keeps a train at the station where it has docked. */
	const TCHAR* DescribeDocking(const AKRTrain& Train)
	{
		const TCHAR* Text = TEXT(" Its train has docked, and stays until the rules of this stop let it go.");
		for (TActorIterator<AKRBuildableTrainPlatformCargo> It(Train.GetWorld()); It; ++It)
		{
			const AKRRailroadVehicle* const Docked = It->GetDockedActor();
			if (!Docked || Docked->GetTrain() != &Train || It->GetDockingStatus() == ETrainPlatformDockingStatus::ETPDS_IdleWaitForTime)
			{
				continue;
			}
			if (!It->HasPower())
			{
				return TEXT(" Its train stays where it has docked, because a platform has no power.");
			}
			// A platform on standby still loads and unloads wagons, but its belts and pipes stand still.
			if (It->IsProductionPaused() && It->GetDockingStatus() == ETrainPlatformDockingStatus::ETPDS_WaitForTransferCondition)
			{
				return TEXT(" Its train stays where it has docked, because a platform is on standby.");
			}
			if (It->GetDockingStatus() == ETrainPlatformDockingStatus::ETPDS_WaitForTransferCondition)
			{
				Text = TEXT(" Its train has docked, and stays until a platform can fill or empty its wagon at one go.");
			}
		}
		return Text;
	}

	/** Tells what the train of a vehicle does or, if it drives itself but does not get on, what keeps it from that. */
	const TCHAR* DescribeTrain(const AKRRailroadVehicle& Vehicle, const AKRTrain& Train)
	{
		constexpr float SlowestSpeed = 1.f;
		switch (Train.GetTrainStatus())
		{
		case ETrainStatus::TS_Derailed: return TEXT(" Its train has derailed; 'press E' at one of the vehicles puts it back.");
		case ETrainStatus::TS_ManualDriving: return TEXT(" A player drives its train.");
		case ETrainStatus::TS_Parked: return TEXT(" Nobody drives its train.");
		case ETrainStatus::TS_SelfDriving: break;
		}
		switch (Train.GetSelfDrivingError())
		{
		case ESelfDrivingLocomotiveError::SDLE_NoError:
			if (Train.IsDocked())
			{
				return DescribeDocking(Train);
			}
			if (FMath::Abs(Vehicle.GetRailroadVehicleMovementComponent()->GetForwardSpeed()) >= SlowestSpeed)
			{
				return TEXT(" Its train drives itself.");
			}
			return Train.IsTooHeavyForSlope() ? TEXT(" Its train is too heavy for its engines on this slope.")
											  : TEXT(" Its train drives itself, and now waits at a station or a lamp.");
		case ESelfDrivingLocomotiveError::SDLE_NoPower: return TEXT(" Its train has no power. A station that has power gives it to the whole line.");
		case ESelfDrivingLocomotiveError::SDLE_NoTimeTable: return TEXT(" The time table of its train has no stops.");
		case ESelfDrivingLocomotiveError::SDLE_InvalidNextStop: return TEXT(" The next stop of its train is gone.");
		case ESelfDrivingLocomotiveError::SDLE_LongWaitAtSignal: return TEXT(" Its train has been waiting at a lamp for a long time.");
		case ESelfDrivingLocomotiveError::SDLE_StationUnreachableWithSignals:
			return TEXT(" Its train finds no way to its next stop, because lamps on the way face the other way.");
		case ESelfDrivingLocomotiveError::SDLE_NoPath:
			if (Train.HasTimeTable() && Train.GetTimeTable()->GetNumStops() == 1)
			{
				return TEXT(" Its train has reached the only stop of its time table.");
			}
			break;
		case ESelfDrivingLocomotiveError::SDLE_InvalidLocomotivePlacement:
		case ESelfDrivingLocomotiveError::SDLE_StationUnreachable: break;
		}
		return TEXT(
			" Its train finds no way to its next stop. It drives only behind an engine that looks the same way, and docks only the way that the station is "
			"turned.");
	}

	/** Names the other trains that wait at lamps, if this one has long waited at one too. It is empty if there are none. */
	FString DescribeOtherWaitingTrains(const AKRTrain& Train)
	{
		const auto HasLongWaited = [](const AKRTrain& Each) { return Each.GetSelfDrivingError() == ESelfDrivingLocomotiveError::SDLE_LongWaitAtSignal; };
		TArray<FString> Names;
		for (TActorIterator<AKRTrain> It(Train.GetWorld()); It && HasLongWaited(Train); ++It)
		{
			if (*It != &Train && HasLongWaited(**It))
			{
				Names.Add(It->GetTrainName().ToString());
			}
		}
		return Names.IsEmpty() ? FString()
							   : FString::Printf(TEXT(" So have these, and they may be in each other's way: %s."), *FString::Join(Names, TEXT(", ")));
	}

	/** Tells why a truck with an autopilot or a path does not drive along it. It is empty while it drives, and while a station serves it. */
	const TCHAR* DescribeAutopilot(const AKRWheeledVehicle& Truck)
	{
		if (Truck.GetDriver())
		{
			return TEXT(" A player sits at its wheel.");
		}
		if (Truck.IsRecording())
		{
			return TEXT(" The recording of its path has not ended.");
		}
		if (!Truck.CanSavePath())
		{
			return Truck.IsAutopilotEnabled() ? TEXT(" Its autopilot has no path.") : TEXT("");
		}
		if (!Truck.IsAutopilotEnabled())
		{
			return TEXT(" Its autopilot is off.");
		}
		const AKRWheeledVehicleInfo* const Info = Truck.GetInfo();
		const UKRSplinePathMovementComponent* const Movement = Info ? Info->GetSimulationMovement() : nullptr;
		const bool bIsServed = Info && Info->GetCurrentStation() && Info->GetCurrentStation()->IsLoadUnloading();
		// The simulated movement also pauses while a truck on its way catches up with it.
		const bool bWaits = Movement && !Movement->IsMoving() && Truck.GetSpeedInKMH() == 0 && !bIsServed;
		return bWaits ? TEXT(" It waits for other trucks or at a stop of its path, or something is in its way.") : TEXT("");
	}

	/** Tells why the map warns of a truck or of a truck station, or what keeps a truck in one or on its way. It is empty if there is nothing. */
	const TCHAR* DescribeTrouble(const AActor& Thing)
	{
		const AKRWheeledVehicle* const Truck = Cast<AKRWheeledVehicle>(&Thing);
		switch (Truck && Truck->GetInfo() ? Truck->GetInfo()->GetVehicleStatus() : EVehicleStatus::VS_Operational)
		{
		case EVehicleStatus::VS_OutOfFuel: return TEXT(" It is out of fuel.");
		case EVehicleStatus::VS_Deadlocked: return TEXT(" It and other trucks wait for each other.");
		case EVehicleStatus::VS_Operational: break;
		}
		const AKRBuildableDockingStation* const Dock = Truck && Truck->GetInfo() ? Truck->GetInfo()->GetCurrentStation() : nullptr;
		if (Dock && Dock->RunsOnPower() && !Dock->HasPower())
		{
			return TEXT(" It stays where it has docked, because the truck station has no power.");
		}
		if (Dock && Dock->IsProductionPaused() && Dock->IsLoadUnloading() && !Dock->GetIsInLoadMode())
		{
			return TEXT(" It stays where it has docked, because the truck station is on standby.");
		}
		if (Dock && Truck->CalculateFuelNeed() > 0.f && !Truck->HasFullTank())
		{
			return TEXT(" Its fuel does not last for its way. If the truck station has given it some, it stays until it has enough.");
		}
		if (Truck)
		{
			return DescribeAutopilot(*Truck);
		}
		const AKRBuildableDockingStation* const Station = Cast<AKRBuildableDockingStation>(&Thing);
		const bool bHasPoorFuel = Station && Station->GetInfo() && Station->GetInfo()->GetStationStatus() == EDockingStationStatus::DSS_FuelTypeWarning;
		return bHasPoorFuel ? TEXT(" A tank of its fuel does not last for the way of each truck that docks here.") : TEXT("");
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

	/** Tells whether a switch, a lamp or the lamps of a desk are on. It is empty for other buildings. */
	const TCHAR* DescribeSwitch(const AKRBuildable& Building)
	{
		const AKRBuildableLightSource* const Lamp = Cast<AKRBuildableLightSource>(&Building);
		const AKRBuildableLightsControlPanel* const Desk = Cast<AKRBuildableLightsControlPanel>(&Building);
		const AKRBuildableCircuitSwitch* const Switch = Cast<AKRBuildableCircuitSwitch>(&Building);
		const bool bIsOn = (Lamp && Lamp->ShouldLightBeOn()) || (Desk && Desk->IsLightEnabled()) || (Switch && Switch->IsSwitchOn());
		return bIsOn ? TEXT(" It is switched on.") : Lamp || Desk || Switch ? TEXT(" It is off.") : TEXT("");
	}

	/** Tells whether a building has power and, if it is a machine, whether it works. It is empty for a building without a power socket. */
	const TCHAR* DescribePower(const AKRBuildable& Building)
	{
		const TInlineComponentArray<UKRPowerConnectionComponent*> Sockets(&Building);
		if (Sockets.IsEmpty())
		{
			return TEXT("");
		}
		const auto HasBlownFuse = [](const UKRPowerConnectionComponent* Socket)
		{ return Socket->GetPowerCircuit() && Socket->GetPowerCircuit()->IsFuseTriggered(); };
		if (Sockets.ContainsByPredicate(HasBlownFuse))
		{
			return TEXT(" The fuse of its circuit has blown; 'reset fuse' resets it, once there is enough power.");
		}
		const AKRBuildableFactory* const Machine = Cast<AKRBuildableFactory>(&Building);
		const auto IsLive = [](const UKRPowerConnectionComponent* Socket) { return Socket->GetPowerCircuit() && Socket->GetPowerCircuit()->HasPower(); };
		const bool bHasPower = Machine ? Machine->HasPower() || !Machine->RunsOnPower() : Sockets.ContainsByPredicate(IsLive);
		if (!bHasPower || !Machine)
		{
			return bHasPower ? TEXT(" It has power.") : TEXT(" It has no power.");
		}
		return Machine->IsProducing() ? TEXT(" It works.") : Machine->IsProductionPaused() ? TEXT(" It is on standby.") : TEXT(" It waits.");
	}

	/** Tells what a mine, a generator, an uplink or a portal lacks, besides power of its own. It is empty if it lacks nothing, and for other machines. */
	FString DescribeLack(AKRBuildableFactory& Machine)
	{
		const AKRBuildableResourceExtractor* const Mine = Cast<AKRBuildableResourceExtractor>(&Machine);
		if (Mine && Mine->GetExtractableResource() && !Mine->GetExtractableResource()->HasAnyResources())
		{
			return TEXT(" Nothing is left of its deposit.");
		}
		if (Mine && Mine->IsA<AKRBuildableFrackingExtractor>() && !Mine->HasPower())
		{
			return TEXT(" Nothing comes out of its vent until a machine works on the core of the gas field.");
		}
		const AKRBuildableGeneratorFuel* const Generator = Cast<AKRBuildableGeneratorFuel>(&Machine);
		if (Generator && !Generator->HasFuel())
		{
			return TEXT(" It has no fuel.") + DescribeFuels(&Machine);
		}
		if (Generator && Generator->GetRequiresSupplementalResource() && !Generator->HasSupplementalResource())
		{
			return FString::Printf(TEXT(" It has no %s."), *UKRItemDescriptor::GetItemName(Generator->GetSupplementalResourceClass()).ToString());
		}
		const AKRCentralStorageContainer* const Uplink = Cast<AKRCentralStorageContainer>(&Machine);
		if (Uplink && !Uplink->IsUploadInventoryEmpty() && !Uplink->CanUploadItem())
		{
			return TEXT(" The central storage has no room for more of it.");
		}
		const AKRBuildablePortalBase* const Portal = Cast<AKRBuildablePortalBase>(&Machine);
		if (Portal && !Portal->GetLinkedPortal())
		{
			return TEXT(" It is not linked with another portal.");
		}
		if (Portal && !Portal->GetLinkedPortal()->HasPower())
		{
			return TEXT(" The portal with which it is linked has no power.");
		}
		const bool bIsCold = Portal && Portal->IsA<AKRBuildablePortal>() && Portal->HasPower() && !Portal->IsProducing() && !Portal->IsProductionPaused();
		return bIsCold ? TEXT(" It needs more fuel to warm up, or some seconds after its last link was cut.") : TEXT("");
	}

	/** Tells what a machine makes, and at what clock speed. */
	FString DescribeProduction(const AKRBuildableFactory& Building)
	{
		FString Text;
		if (const AKRBuildableManufacturer* const Machine = Cast<AKRBuildableManufacturer>(&Building))
		{
			const TSubclassOf<UKRRecipe> Recipe = Machine->GetCurrentRecipe();
			Text += Recipe ? FString::Printf(TEXT(" It makes %s."), *UKRRecipe::GetRecipeName(Recipe).ToString()) : TEXT(" It has no recipe.");
		}
		if (Building.GetCanChangePotential())
		{
			Text += FString::Printf(TEXT(" Its clock speed is %d %%."), FMath::RoundToInt32(Building.GetPendingPotential() * 100.f));
		}
		return Text;
	}

	/** Tells which way a valve or pump lets fluid flow, and how much of it. */
	FString DescribeFlow(const AKRBuildablePipelinePump& Pump)
	{
		FString Text;
		for (const UKRPipeConnectionComponent* const Port : TInlineComponentArray<UKRPipeConnectionComponent*>(&Pump))
		{
			if (Port->GetPipeConnectionType() == EPipeConnectionType::PCT_PRODUCER)
			{
				const FVector Ahead = Port->GetComponentLocation() + 100.0 * Port->GetForwardVector(); // Both ports are in its middle.
				Text += FString::Printf(TEXT(" It lets at most %.2f m³/s flow, towards %s."), Pump.GetFlowLimit(), *DescribePlace(Ahead));
			}
		}
		return Text;
	}

	/** Lists what waits at the belt inputs of a machine. If the machine stands still and does not take it, nothing behind it gets there. */
	FString DescribeWaitingItems(const AKRBuildableFactory& Machine)
	{
		FString Text;
		const TInlineComponentArray<UKRFactoryConnectionComponent*> Ports(&Machine);
		for (const AKRBuildableConveyorBase* const Belt : TActorRange<AKRBuildableConveyorBase>(Machine.GetWorld()))
		{
			const FVector End = Belt->GetConnection1()->GetComponentLocation(); // A client does not know to which building a port is joined.
			const auto IsAtEnd = [&End](const UKRFactoryConnectionComponent* Port) { return Port->GetComponentLocation().Equals(End, 1.0); };
			const TArray<FConveyorBeltItem> Items = Ports.ContainsByPredicate(IsAtEnd) ? Belt->GetItems() : TArray<FConveyorBeltItem>();
			if (!Items.IsEmpty() && Items[0].Offset >= Belt->GetLength() - 1.f)
			{
				Text += FString::Printf(
					TEXT(" %s waits at the belt input at %s."), *UKRItemDescriptor::GetItemName(Items[0].Item.ItemClass).ToString(), *DescribePlace(End));
			}
		}
		return Text;
	}

	/** Returns what players call a port to which nothing is joined. It is null for any other port, and for one that only guides holograms. */
	const TCHAR* GetNameOfFreePort(const UKRConnectionComponent& Port)
	{
		if (const UKRFactoryConnectionComponent* const BeltPort = Cast<UKRFactoryConnectionComponent>(&Port); BeltPort && !BeltPort->IsConnected())
		{
			switch (BeltPort->GetDirection())
			{
			case EFactoryConnectionDirection::FCD_INPUT: return TEXT("the belt input");
			case EFactoryConnectionDirection::FCD_OUTPUT: return TEXT("the belt output");
			case EFactoryConnectionDirection::FCD_ANY: return TEXT("the belt port");
			default: return nullptr;
			}
		}
		if (const UKRPowerConnectionComponent* const Socket = Cast<UKRPowerConnectionComponent>(&Port))
		{
			return Socket->GetNumConnections() == 0 && !Socket->IsHidden() ? TEXT("the power socket") : nullptr;
		}
		if (const UKRRailroadTrackConnectionComponent* const Rails = Cast<UKRRailroadTrackConnectionComponent>(&Port))
		{
			return Rails->IsConnected() ? nullptr : TEXT("the rails");
		}
		const UKRPipeConnectionComponentBase* const PipePort = Cast<UKRPipeConnectionComponentBase>(&Port);
		switch (PipePort && !PipePort->IsConnected() ? PipePort->GetPipeConnectionType() : EPipeConnectionType::PCT_MAX)
		{
		case EPipeConnectionType::PCT_CONSUMER: return TEXT("the pipe input");
		case EPipeConnectionType::PCT_PRODUCER: return TEXT("the pipe output");
		case EPipeConnectionType::PCT_ANY: return PipePort->IsA<UKRPipeConnectionComponentHyper>() ? TEXT("the tube port") : TEXT("the pipe port");
		default: return nullptr;
		}
	}

	/** Lists the ports to which nothing is joined. A belt or pipe may touch one all the same, as after a machine has been taken away and put back. */
	FString DescribeFreePorts(const AActor& Thing)
	{
		TInlineComponentArray<UKRConnectionComponent*> AllPorts(&Thing);
		const AKRBuildableTrainPlatform* const Platform = Cast<AKRBuildableTrainPlatform>(&Thing);
		if (const AKRBuildableRailroadTrack* const Track = Platform ? Platform->GetRailroadTrack() : nullptr)
		{
			AllPorts.Append({ Track->GetConnection(0), Track->GetConnection(1) });
		}
		TArray<FString> Ports;
		for (const UKRConnectionComponent* const Port : AllPorts)
		{
			if (const TCHAR* const Name = GetNameOfFreePort(*Port))
			{
				Ports.Add(FString::Printf(TEXT("%s at %s"), Name, *DescribePlace(Port->GetComponentLocation())));
			}
		}
		return Ports.IsEmpty() ? FString() : FString::Printf(TEXT(" Nothing is joined to %s."), *FString::Join(Ports, TEXT(", ")));
	}
}

FString DescribeContents(AActor& Thing)
{
	if (const AKRBuildableWidgetSign* const Sign = Cast<AKRBuildableWidgetSign>(&Thing))
	{
		return ReadSign(*Sign);
	}
	const UKRInventoryComponent* const Input = FindInput(&Thing);
	const UKRInventoryComponent* const Output = FindOutput(&Thing);
	const AKRBuildablePipeReservoir* const Cistern = Cast<AKRBuildablePipeReservoir>(&Thing);
	const FString Contents = Cistern
		? DescribeAmounts({ FItemAmount(Cistern->GetFluidDescriptor(), FMath::RoundToInt32(Cistern->GetFluidContent()) * int32(FFluidBox::ItemsPerVolume)) })
		: DescribeInventory(Input ? Input : Output);
	FString Text = FString::Printf(TEXT("%s holds %s."), *GetThingName(&Thing), *Contents);
	if (Input && Output && Input != Output)
	{
		Text += FString::Printf(TEXT(" It gives out %s."), *DescribeInventory(Output));
	}
	if (const UKRInventoryComponent* const Tank = FindTank(&Thing); Tank && Tank != Input)
	{
		Text += FString::Printf(TEXT(" Its tank holds %s."), *DescribeInventory(Tank));
	}
	AKRBuildableFactory* const Machine = Cast<AKRBuildableFactory>(&Thing);
	if (const AKRBuildable* const Building = Cast<AKRBuildable>(&Thing))
	{
		const bool bOnlyStores = Input && !Machine; // So it works without power, even if it has a socket.
		Text += DescribeSwitch(*Building);
		Text += bOnlyStores ? TEXT("") : DescribePower(*Building);
	}
	if (Machine)
	{
		Text += DescribeLack(*Machine);
		Text += DescribeProduction(*Machine);
		Text += Machine->IsProducing() ? FString() : DescribeWaitingItems(*Machine);
	}
	if (const AKRBuildablePipelinePump* const Pump = Cast<AKRBuildablePipelinePump>(&Thing))
	{
		Text += DescribeFlow(*Pump);
	}
	if (!Thing.IsA<AKRDropPod>())
	{
		Text += DescribeFreePorts(Thing); // Few drop pods take power. 'offers' tells what opens a pod.
	}
	if (const AKRBuildableDroneStation* const Port = Cast<AKRBuildableDroneStation>(&Thing))
	{
		Text += DescribeDrones(*Port);
	}
	if (const AKRRailroadVehicle* const Vehicle = Cast<AKRRailroadVehicle>(&Thing); Vehicle && Vehicle->GetTrain())
	{
		Text += DescribeTrain(*Vehicle, *Vehicle->GetTrain());
		Text += DescribeOtherWaitingTrains(*Vehicle->GetTrain());
		Text += Vehicle->GetTrain()->GetTrainStatus() == ETrainStatus::TS_SelfDriving ? DescribeFaultyLamp(*Vehicle) : FString();
	}
	Text += DescribeTrouble(Thing);
	if (const AKRBuildableSplitterSmart* const Sorter = Cast<AKRBuildableSplitterSmart>(&Thing))
	{
		Text += FString::Printf(TEXT(" It sorts %s."), *DescribeRules(*Sorter));
	}
	if (const AKRBuildableCheatItemSink* const Drain = Cast<AKRBuildableCheatItemSink>(&Thing))
	{
		Text += FString::Printf(TEXT(" It has swallowed %d items."), Drain->GetTotalItemsSunk());
	}
	if (const AKRBuildableCheatFluidSink* const Drain = Cast<AKRBuildableCheatFluidSink>(&Thing))
	{
		Text += FString::Printf(TEXT(" It swallows %.2f m³/s."), Drain->GetMeasuredSinkRate());
	}
	return Text;
}
