/*
 * Builds small transport networks by filling in the plan of a sample factory instead of spawning
 * the parts one by one. BuildRailroad, BuildRoad and BuildAirway each describe their network in a
 * function, which Build runs on an emptied plan before it has the plan built. Parts refer to each
 * other by name, so a name must be unique within its plan, while separate plans can use the same
 * names. The coordinates leave out Location, which enters only through the transform of the plan's
 * actor.
 */
#pragma once

#include "Engine/World.h"
#include "Progression/KRRecipe.h"
#include "Resources/KRItemDescriptor.h"
#include "SampleFactory.h"

/** Plans for any number of trains, trucks and drones, each with the power and the fuel for some minutes. */
namespace TransportPlans
{
	inline TSubclassOf<UKRRecipe> Recipe(const TCHAR* Folder, const TCHAR* Name)
	{
		return LoadClass<UKRRecipe>(nullptr, *FString::Printf(TEXT("/Game/%s/Recipe_%s.Recipe_%s_C"), Folder, Name, Name));
	}

	inline FItemAmount Lignite(int32 Num)
	{
		return FItemAmount(LoadClass<UKRItemDescriptor>(nullptr, TEXT("/Game/Generators/Desc_Lignite.Desc_Lignite_C")), Num);
	}

	/** Builds what the function writes into an empty plan. */
	template<class TFunction> void Build(UWorld* World, const FVector& Location, TFunction Write)
	{
		UClass* const Class = LoadClass<ASampleFactory>(nullptr, TEXT("/Game/Sample/Tinworks.Tinworks_C"));
		ASampleFactory* const Plan = World->SpawnActor<ASampleFactory>(Class, FTransform(Location));
		/* The loaded class may bring a plan of its own, so these lists are emptied before Write
		   adds to them. */
		Plan->mFloors.Empty();
		Plan->mBuildings.Empty();
		Plan->mLinks.Empty();
		Write(*Plan);
		/* Unlike check, verify still evaluates its expression in builds without checks, so the
		   plan is built there too. */
		verify(Plan->Build());
		Plan->Destroy();
	}

	/** Adds a furnace, and a mast that joins it to the buildings. */
	inline void AddPower(ASampleFactory& Plan, const FString& Name, const FVector& Location, const TArray<FString>& Buildings)
	{
		/* The name is derived from the furnace's, so "Furnace0" gets "Furnace0Mast". All wires
		   start at the mast, and none goes from the furnace straight to a building. */
		const FString Mast = Name + TEXT("Mast");
		Plan.mBuildings.Add({ .Name = FName(*Name), .Recipe = Recipe(TEXT("Generators"), TEXT("LigniteFurnace")), .Location = Location, .Fuel = Lignite(100) });
		Plan.mBuildings.Add({ .Name = FName(*Mast), .Recipe = Recipe(TEXT("Power"), TEXT("Mast")), .Location = Location + FVector(0.0, 600.0, 0.0) });
		Plan.mLinks.Add({ .Recipe = Recipe(TEXT("Power"), TEXT("TinWire")), .From = Mast, .To = Name });
		for (const FString& Building : Buildings)
		{
			Plan.mLinks.Add({ .Recipe = Recipe(TEXT("Power"), TEXT("TinWire")), .From = Mast, .To = Building });
		}
	}

	/** Lays a ring of tracks with a station for each train. Two stations and the line between them are three signal blocks. */
	inline void BuildRailroad(UWorld* World, const FVector& Location, int32 NumTrains)
	{
		constexpr double StationDistance = 20000.0;
		constexpr double RowDistance = 8000.0;
		/* Rounds up, so three trains get two rows of two stations, and one station has no train of
		   its own. */
		const int32 NumPerRow = (NumTrains + 1) / 2;
		const double End = (NumPerRow - 0.5) * StationDistance;
		const TSubclassOf<UKRRecipe> Signal = Recipe(TEXT("Railroad"), TEXT("GuardLamp"));
		/* The remainder closes the ring: with two stations per row, index 4 is Halt0 again. */
		const auto GetName = [NumPerRow](int32 Index) { return FString::Printf(TEXT("Halt%d"), Index % (2 * NumPerRow)); };

		const auto Write = [&](ASampleFactory& Plan)
		{
			Plan.mTrackRecipe = Recipe(TEXT("Railroad"), TEXT("Track"));
			for (int32 Index = 0; Index < 2 * NumPerRow; ++Index)
			{
				const bool bEastbound = Index < NumPerRow;
				/* The second row counts backwards, so that the ring runs round. With two per row,
				   stations 0 and 1 stand at X 0 and 20000, and stations 2 and 3 at 20000 and 0. */
				const double X = (bEastbound ? Index : 2 * NumPerRow - 1 - Index) * StationDistance;
				const double Y = bEastbound ? 0.0 : RowDistance;
				const double Ahead = bEastbound ? 1.0 : -1.0;
				Plan.mStations.Add({ .Name = FName(*GetName(Index)),
					.Recipe = Recipe(TEXT("Railroad"), TEXT("Halt")),
					.Platforms = { Recipe(TEXT("Railroad"), TEXT("Quay")) },
					.Unloads = Index % 2 != 0,
					.Location = FVector(X, Y, 0.0),
					.Yaw = bEastbound ? 0.0 : 180.0,
					.Signal = Signal });

				const FString Middle = FString::Printf(TEXT("Middle%d"), Index);
				const bool bTurns = Index == NumPerRow - 1 || Index == 2 * NumPerRow - 1;
				/* The turns lie half a station distance beyond the rows. With two per row, the
				   eastern one goes from (30000, 0) to (30000, 8000), and the western one from
				   (-10000, 8000) to (-10000, 0). */
				const FVector TurnStart(bEastbound ? End : -0.5 * StationDistance, Y, 0.0);
				const FVector TurnEnd(TurnStart.X, RowDistance - Y, 0.0);
				/* The line to the next station is two tracks, which meet at this corner, so that a
				   signal can stand between them. Before a turn the corner is only a quarter of the
				   distance ahead: station 1 puts it at X 25000, whereas a half would put it on
				   TurnStart at 30000. */
				Plan.mTracks.Add({ .Name = FName(*Middle),
					.From = GetName(Index),
					.Corners = { FVector(X + Ahead * (bTurns ? 0.25 : 0.5) * StationDistance, Y, 0.0) },
					.Signal = Signal });
				Plan.mTracks.Add({ .From = Middle,
					.To = GetName(Index + 1),
					.Corners = bTurns ? TArray<FVector>{ TurnStart, TurnEnd } : TArray<FVector>(),
					.Signal = Signal });
				if (Index < NumTrains)
				{
					/* The two stops are an odd number of stations apart, about half the ring. The
					   ring has an even number of stations, so one stop has an even index and loads
					   while the other unloads. With two per row the offset is 3, and train 1 runs
					   between Halt0 and Halt1. */
					Plan.mTrains.Add({ .Title = FText::FromString(FString::Printf(TEXT("Train %d"), Index)),
						.Vehicles = { Recipe(TEXT("Railroad"), TEXT("Drover")), Recipe(TEXT("Railroad"), TEXT("Hopper")) },
						.Stops = { GetName(Index + NumPerRow / 2 * 2 + 1), GetName(Index) } });
				}
				/* Only every third station is wired to a furnace, which stands 2000 units outside
				   the ring. */
				if (Index % 3 == 0)
				{
					AddPower(Plan, FString::Printf(TEXT("Furnace%d"), Index), FVector(X, bEastbound ? -2000.0 : RowDistance + 2000.0, 0.0), { GetName(Index) });
				}
			}
		};
		Build(World, Location, Write);
	}

	/** Builds two truck stations, and a truck that drives between them. */
	inline void BuildRoad(UWorld* World, const FVector& Location)
	{
		constexpr double Length = 12000.0;
		constexpr double Width = 4000.0;
		const auto Write = [](ASampleFactory& Plan)
		{
			const TSubclassOf<UKRRecipe> Station = Recipe(TEXT("WheeledVehicles"), TEXT("Wainhouse"));
			Plan.mBuildings.Add({ .Name = TEXT("Source"), .Recipe = Station, .Location = FVector(2000.0, 0.0, 0.0), .Fuel = Lignite(50) });
			Plan.mBuildings.Add({ .Name = TEXT("Target"), .Recipe = Station, .Location = FVector(Length - 2000.0, 0.0, 0.0), .Unloads = true });
			/* The corners go round a rectangle of 12000 by 4000 units. Both stations, at X 2000
			   and 10000, lie on its side at Y 0, so one round passes them both. */
			Plan.mTrucks.Add({ .Recipe = Recipe(TEXT("WheeledVehicles"), TEXT("Dray")),
				.Fuel = Lignite(1).ItemClass,
				.Corners = {
					FVector(Length / 2.0, 0.0, 0.0), FVector(Length, 0.0, 0.0), FVector(Length, Width, 0.0), FVector(0.0, Width, 0.0), FVector::ZeroVector } });
			AddPower(Plan, TEXT("Furnace"), FVector(Length / 2.0, Width / 2.0, 0.0), { TEXT("Source"), TEXT("Target") });
		};
		Build(World, Location, Write);
	}

	/** Builds two drone stations, and a drone that flies between them. */
	inline void BuildAirway(UWorld* World, const FVector& Location)
	{
		constexpr double Length = 15000.0;
		const auto Write = [](ASampleFactory& Plan)
		{
			const TSubclassOf<UKRRecipe> Station = Recipe(TEXT("Drones"), TEXT("Dovecote"));
			/* Only this station is given fuel; the furnace below powers both. */
			Plan.mBuildings.Add({ .Name = TEXT("Home"), .Recipe = Station, .Fuel = Lignite(50) });
			Plan.mBuildings.Add({ .Name = TEXT("Target"), .Recipe = Station, .Location = FVector(Length, 0.0, 0.0) });
			Plan.mDrones.Add({ .Recipe = Recipe(TEXT("Drones"), TEXT("TinDove")), .Home = TEXT("Home"), .Destination = TEXT("Target") });
			AddPower(Plan, TEXT("Furnace"), FVector(Length / 2.0, 0.0, 0.0), { TEXT("Home"), TEXT("Target") });
		};
		Build(World, Location, Write);
	}
}
