#pragma once

#include "Algo/AllOf.h"
#include "Algo/AnyOf.h"
#include "Buildables/KRBuildableDroneStation.h"
#include "Buildables/KRBuildableGeneratorFuel.h"
#include "Character/KRCharacterPlayer.h"
#include "Containers/StringConv.h"
#include "Drones/KRDroneStationInfo.h"
#include "Drones/KRDroneVehicle.h"
#include "GameFramework/PlayerController.h"
#include "Inventory/KRInventoryComponent.h"
#include "Power/KRCircuitConnectionComponent.h"
#include "Power/KRPowerInfoComponent.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRRailroadTimeTable.h"
#include "Railroad/KRTrain.h"
#include "Representation/KRActorRepresentation.h"
#include "Representation/KRActorRepresentationManager.h"
#include "SampleConstruction.h"
#include "SampleFactoryFixture.h"
#include "SampleTransport.h"
#include "Save/KRSaveSession.h"
#include "Walkers.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"

/** Watches the trains, the truck and the drone of the sample factory. */
class SampleTraffic : public FSampleFactoryFixture
{
protected:
	/** Adds trucks and drones that come into each other's way at the yards. */
	void AddRushHour()
	{
		const FVector Site = GetSite();
		const auto Recipe = [](const TCHAR* Package) { return LoadContentClass(Package); };
		UClass* const Lignite = LoadContentClass(TEXT("Generators/Desc_Lignite"));
		// Two more trucks drive the same loop, and the third crosses it twice.
		const TArray<FVector> Loops[] = {
			{ FVector(22000, -14000, 0), FVector(41000, -14000, 0), FVector(41000, -10000, 0), FVector(16000, -10000, 0), FVector(16000, -14000, 0) },
			{ FVector(34000, -14000, 0), FVector(41000, -14000, 0), FVector(41000, -10000, 0), FVector(16000, -10000, 0), FVector(16000, -14000, 0) },
			{ FVector(30000, -17000, 0), FVector(33000, -17000, 0), FVector(33000, -8000, 0), FVector(27000, -8000, 0), FVector(27000, -17000, 0) },
		};
		for (TArray<FVector> Loop : Loops)
		{
			for (FVector& Corner : Loop)
			{
				Corner += Site;
			}
			SampleTransport::BuildTruck(*World->Get(), Recipe(TEXT("WheeledVehicles/Recipe_Dray")), Lignite, Loop, 40);
		}

		// The drones of three more stations wait for the same pad.
		AKRBuildableDroneStation* const Target = FindBuildingAt<AKRBuildableDroneStation>(World->Get(), Site + FVector(12500, -11500, 0));
		UKRCircuitConnectionComponent* Power = FindPower(FindBuildableAt(World->Get(), Site + FVector(44000, -15000, 0)));
		for (int32 Index = 0; Index < 3; ++Index)
		{
			const FVector Place = Site + FVector(38000 - 2000 * Index, -20000, 0);
			const auto Build = [&](const TCHAR* Package, const FVector& Location) -> AKRBuildable&
			{ return SampleConstruction::Build(*World->Get(), Recipe(Package), FTransform(Location), [](AKRBuildable&) {}); };
			UKRCircuitConnectionComponent* const Mast = FindPower(&Build(TEXT("Power/Recipe_Mast"), Place + FVector(0, 1000, 0)));
			auto& Home = *CastChecked<AKRBuildableDroneStation>(&Build(TEXT("Drones/Recipe_Dovecote"), Place));
			SampleConstruction::BuildWire(Recipe(TEXT("Power/Recipe_TinWire")), *Power, *Mast);
			SampleConstruction::BuildWire(Recipe(TEXT("Power/Recipe_TinWire")), *Mast, *FindPower(&Home));
			Power = Mast;
			Home.GetFuelInventory()->AddStack(FInventoryStack(100, Lignite));
			SampleTransport::BuildDrone(Recipe(TEXT("Drones/Recipe_TinDove")), Home, *Target);
		}
	}

	static UKRCircuitConnectionComponent* FindPower(AActor* Building) { return Building->FindComponentByClass<UKRCircuitConnectionComponent>(); }
	FVector GetSite() const { return TActorIterator<ASampleFactory>(World->Get())->GetActorLocation(); }

	/** Tells a vehicle, and a number that changes whenever it gets on with its round. */
	template<class TFunction> void ForEachVehicle(TFunction Function) const
	{
		for (const AKRTrain* const Train : TActorRange<AKRTrain>(World->Get()))
		{
			Function(TCHAR_TO_UTF8(*Train->GetTrainName().ToString()), PTRINT(Train->IsDocked() ? Train->GetTimeTable()->GetCurrentStop() + 1 : 0));
		}
		for (const AKRWheeledVehicle* const Truck : TActorRange<AKRWheeledVehicle>(World->Get()))
		{
			Function(TCHAR_TO_UTF8(*Truck->GetName()), PTRINT(Truck->GetInfo()->GetTarget()));
		}
		for (const AKRDroneVehicle* const Drone : TActorRange<AKRDroneVehicle>(World->Get()))
		{
			const AKRBuildableDroneStation* const Station = Drone->GetDockedStation();
			Function(TCHAR_TO_UTF8(*Drone->GetName()), PTRINT(Station ? GetTypeHash(Station->GetFName()) : 0)); // The name outlasts a restart.
		}
	}

	/** Plays on in frames of any length, and looks out for accidents and for vehicles that are stuck. */
	void Watch(double Seconds)
	{
		static constexpr double LongestPause = 420.0;
		for (double Left = Seconds; Left > 0.0 && !HasFatalFailure(); Left -= 1.0)
		{
			Advance(1.0, Visitor ? Random.FRandRange(0.05f, 0.1f) : 0.1f);
			UKRSaveSession::WaitForBackgroundSave(); // Otherwise minutes would pass in the world while a file is written.
			Played += 1.0;
			for (const AKRBuildableGeneratorFuel* const Furnace : TActorRange<AKRBuildableGeneratorFuel>(World->Get()))
			{
				MegajoulesDelivered += Furnace->GetPowerInfo()->GetRegulatedDynamicProduction();
			}
			for (const AKRWheeledVehicle* const Truck : TActorRange<AKRWheeledVehicle>(World->Get()))
			{
				if (Truck->GetDriver())
				{
					LastChanges[TCHAR_TO_UTF8(*Truck->GetName())] = Played; // It does not drive by itself, but the others get past it.
				}
			}
			ForEachVehicle(
				[&](const std::string& Name, PTRINT Stop)
				{
					double& LastChange = LastChanges.try_emplace(Name, Played).first->second;
					const bool bHasChanged = Stop != LastStops[Name];
					NumChanges[Name] += bHasChanged;
					LastStops[Name] = Stop;
					LastChange = bHasChanged ? Played : LastChange;
					ASSERT_LT(Played - LastChange, LongestPause) << Name << " is stuck after " << Played << " s";
				});
			for (const AKRTrain* const Train : TActorRange<AKRTrain>(World->Get()))
			{
				ASSERT_FALSE(Train->IsDerailed() || Train->HasPendingCollision()) << "after " << Played << " s";
			}
		}
	}

	/** Returns whether each copy of a vehicle at the visitor's machine is where one of the server's is. */
	template<class T, class TFunction> bool AreCopiesInPlace(double Tolerance, TFunction GetPlace) const
	{
		for (T* const Copy : TActorRange<T>(Visitor->Get()))
		{
			const auto IsHere = [&](T* Vehicle) { return FVector::Dist(GetPlace(*Copy), GetPlace(*Vehicle)) < Tolerance; };
			if (!Algo::AnyOf(TActorRange<T>(World->Get()), IsHere))
			{
				return false;
			}
		}
		return true;
	}

	/** Returns whether the visitor has all vehicles on his map, near their places. */
	bool IsMapComplete() const
	{
		constexpr double Tolerance = 9000.0; // The places travel once a second, and a drone is fast.
		const AKRActorRepresentationManager* const Map = AKRActorRepresentationManager::Get(Visitor->Get());
		if (!Map)
		{
			return false; // His body can arrive first.
		}
		const TArray<TObjectPtr<UKRActorRepresentation>>& Copies = Map->GetAllRepresentations();
		const auto IsShown = [&Copies](const UKRActorRepresentation* Representation)
		{
			const ERepresentationType Type = Representation->GetRepresentationType();
			const auto IsCopy = [Representation](const UKRActorRepresentation* Copy)
			{
				return Copy->GetRepresentationID() == Representation->GetRepresentationID()
					&& FVector::Dist(Copy->GetActorLocation(), Representation->GetActorLocation()) < Tolerance;
			};
			return (Type != ERepresentationType::RT_Train && Type != ERepresentationType::RT_Vehicle) || Copies.ContainsByPredicate(IsCopy);
		};
		return Algo::AllOf(AKRActorRepresentationManager::Get(World->Get())->GetAllRepresentations(), IsShown);
	}

	void CheckVisitorsView()
	{
		const auto GetActorPlace = [](const AActor& Vehicle) { return Vehicle.GetActorLocation(); };
		const auto GetTruckPlace = [](AKRWheeledVehicleInfo& Info) { return Info.GetRealActorLocation(); };
		EXPECT_TRUE(AdvanceUntil([&] { return AreCopiesInPlace<AKRRailroadVehicle>(200.0, GetActorPlace); }, 15.0)) << Played;
		// A truck that was far from its path when all players left it returns slowly on the server, while a client shows it on the path at once.
		EXPECT_TRUE(AdvanceUntil([&] { return AreCopiesInPlace<AKRWheeledVehicleInfo>(200.0, GetTruckPlace); }, 90.0)) << Played;
		EXPECT_TRUE(AdvanceUntil([&] { return AreCopiesInPlace<AKRDroneVehicle>(1000.0, GetActorPlace); }, 15.0)) << Played;
		EXPECT_TRUE(AdvanceUntil([&] { return IsMapComplete(); }, 15.0)) << Played;
	}

	/** Lets the visitor join, go to a place, get into a vehicle or get out again. */
	void LetVisitorAct()
	{
		const FVector Places[] = { FVector(14000, -9500, 0), FVector(22000, 2000, 0), FVector(31000, -2500, 0), FVector(38000, -9000, 0), FVector(42000, 0, 0),
			FVector(42500, -14500, 0), FVector(-20000, 30000, 0) };
		if (!Visitor)
		{
			Visitor = &OpenClient(*World, TEXT("?Name=") + VisitorNames[NumVisits++ % VisitorNames.Num()]);
		}
		APawn* const Pawn = World->Get()->GetFirstPlayerController()->GetPawn();
		if (AKRVehicle* const Vehicle = Cast<AKRVehicle>(Pawn))
		{
			Vehicle->Server_DriverLeave();
			return;
		}
		AKRCharacterPlayer* const Body = CastChecked<AKRCharacterPlayer>(Pawn);
		if (Body->IsRagdolled())
		{
			return; // A vehicle has run him over, and he must get up first.
		}
		if (Random.RandRange(0, 1) == 0)
		{
			FWalkerFixture::Place(Body, GetSite() + Places[Random.RandRange(0, UE_ARRAY_COUNT(Places) - 1)]);
			return;
		}
		TArray<AKRVehicle*> Seats;
		for (AKRVehicle* const Vehicle : TActorRange<AKRVehicle>(World->Get()))
		{
			if (Vehicle->IsA<AKRLocomotive>() || Vehicle->IsA<AKRWheeledVehicle>())
			{
				Seats.Add(Vehicle);
			}
		}
		EXPECT_TRUE(Seats[Random.RandRange(0, Seats.Num() - 1)]->DriverEnter(Body));
	}

	void LetVisitorGo()
	{
		if (Visitor)
		{
			CloseWorld(*Visitor);
			Visitor = nullptr;
		}
	}

	/** Saves whatever is going on, and starts the server again from the save. */
	void SaveAndRestart()
	{
		Save(*World);
		const FStock Before = Ledger.Count(*World);
		LetVisitorGo();
		CloseWorld(*World);
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		World = &Open(TEXT("?loadgame=Restart"));
		Ledger.Continue(*World);
		EXPECT_EQ(Ledger.Count(*World), Before) << "after " << World->Get()->GetTimeSeconds() << " s";
	}

	FTestWorld* World = nullptr;
	FTestWorld* Visitor = nullptr;
	/** The players who visit the world, one after the other. */
	TArray<FString> VisitorNames = { TEXT("Ada") };
	int32 NumVisits = 0;
	double Played = 0.0;
	double MegajoulesDelivered = 0.0;
	std::map<std::string, int32> NumChanges;
	std::map<std::string, double> LastChanges;
	std::map<std::string, PTRINT> LastStops;
};
