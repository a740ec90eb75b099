#pragma once

#include "Inventory/KRInventoryComponent.h"
#include "PlatformRow.h"
#include "PowerGrid.h"

/** Plays with trains that stand at rows of platforms, or shuttle between two of them. */
class FFreightFixture : public FBuildingFixture
{
protected:
	static UClass* Ore() { return LoadContentClass(TEXT("Items/Desc_TinOre")); }
	static UClass* Plate() { return LoadContentClass(TEXT("Items/Desc_TinPlate")); }
	static UClass* Water() { return LoadContentClass(TEXT("Items/Desc_Water")); }

	static AKRFreightWagon* GetWagon(const AKRTrain* Train, int32 Index = 1) { return CastChecked<AKRFreightWagon>(GetVehicle(Train, Index)); }
	static UKRInventoryComponent* GetCargo(const AKRTrain* Train, int32 Index = 1) { return GetWagon(Train, Index)->GetFreightInventory(); }

	/** Builds a row with power, and track enough for the longest train before it. */
	FPlatformRow PlacePoweredRow(const FString& Drawing, double Y = 0.0)
	{
		const FPlatformRow Row = PlaceRow(*World, FVector(20000.0, Y, 0.0), FVector::ForwardVector, Drawing);
		LayTrack(*World, FVector(0.0, Y, 0.0), Row.Entry);
		PowerSource = PowerTracks(Row.Station->GetRailroadTrack());
		return Row;
	}
	/** Cuts the power of the row that was built last, or brings it back. */
	void SetPower(const FPlatformRow& Row, bool bHasPower)
	{
		UKRPowerConnectionComponent* const ThirdRail = Row.Station->GetRailroadTrack()->GetThirdRail();
		bHasPower ? GetSocket(PowerSource)->AddHiddenConnection(ThirdRail) : GetSocket(PowerSource)->RemoveHiddenConnection(ThirdRail);
	}

	/** Sets a train on a row, as if it had just stopped at the station. Its only stop has these rules. */
	static AKRTrain* PlaceAt(const FPlatformRow& Row, const FString& Drawing, const FTrainDockingRuleSet& Rules = FTrainDockingRuleSet())
	{
		AKRBuildableRailroadTrack* const Track = Row.Station->GetRailroadTrack();
		AKRTrain* const Train = PlaceTrain(Track, Track->GetLength() - 800.f, Drawing);
		FTimeTableStop Stop;
		Stop.Station = Row.Station->GetStationIdentifier();
		Stop.DockingRuleSet = Rules;
		Train->NewTimeTable()->SetStops({ Stop });
		return Train;
	}
	static bool Dock(const FPlatformRow& Row, AKRTrain* Train) { return Row.Station->StartDocking(GetLocomotive(Train), 0.f); }

	FTestWorld* World = &Open();
	AKRBuildablePowerPole* PowerSource = nullptr;
};
