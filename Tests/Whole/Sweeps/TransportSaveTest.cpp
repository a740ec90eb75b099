/*
 * Runs trains, trucks and drones in one world and checks that saves, loads, streamed ground and
 * joining clients neither lose goods nor stop or hide a vehicle. BuildTransport sets up the three
 * networks and then the power, which has to be connected again after a load. The tests let time
 * pass, compare saved values or what clients see, and rely on fixed totals of goods and on ten
 * vehicles. CountProgress, called once a second, gathers the changes that ExpectProgress judges at
 * the end. A second fixture saves each vehicle that has a seat with its driver inside, and lets
 * the player return and get out.
 */
#include "Belts.h"
#include "Blueprints.h"
#include "Buildables/KRBuildableDockingStation.h"
#include "Buildables/KRBuildableDroneStation.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/MeshComponent.h"
#include "Containers/StringConv.h"
#include "CountActors.h"
#include "CountItems.h"
#include "Drones/KRDroneStationInfo.h"
#include "Drones/KRDroneVehicle.h"
#include "FindActor.h"
#include "Keys.h"
#include "Machines.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "NetworkAudit.h"
#include "PlatformRow.h"
#include "Railroad/KRTrainStationIdentifier.h"
#include "Representation/KRActorRepresentationManager.h"
#include "SetValue.h"
#include "SweepFixture.h"
#include "TruckPaths.h"
#include "ValueOf.h"
#include "Walkers.h"
#include "WheeledVehicles/KRDockingStationInfo.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"
#include "SeedOf.h"

namespace
{
	/** Parts of the paths of saved values that another load may change. */
	const FException ValuesThatAreMadeAnew[] = {
		{ TEXT("KRPowerCircuit"), TEXT("The circuits are found anew, and the power source of the test is gone.") },
		{ TEXT("mHiddenConnections"), TEXT("Stations and engines join the new third rails in the first frame.") },
		{ TEXT("GameMode"), TEXT("It has another name in each session.") },
		{ TEXT("GameState"), TEXT("It has another name in each session.") },
	};
}

/** Trains, trucks and drones carry goods while the world is saved and loaded again and again. */
class TransportSaves : public FSweepFixture
{
public:
	/** Each kind of vehicle has goods of its own. */
	static UClass* Ore() { return LoadContentClass(TEXT("Items/Desc_TinOre")); }
	static UClass* Clay() { return LoadContentClass(TEXT("Items/Desc_Clay")); }
	static UClass* Plate() { return LoadContentClass(TEXT("Items/Desc_TinPlate")); }
	// Goes to the drone stations and the second input of the truck station as fuel. It is used up
	// on the way, so ExpectAllItems leaves it out.
	static UClass* Peat() { return LoadContentClass(TEXT("Generators/Desc_Peat")); }

	/** Three trains run around a ring with six signals. They fetch ore in the south and bring it to the north. */
	void BuildRailroad()
	{
		const FVector East = FVector::ForwardVector, West = -East;
		// The rows point in opposite directions, east in the south and west in the north, so that
		// the ring can be travelled one way round.
		const FPlatformRow South = PlaceRow(*World, FVector(20000, 15000, 0), East, TEXT("SQQ"));
		const FPlatformRow North = PlaceRow(*World, FVector(0, 25000, 0), West, TEXT("SQQ"));
		const FVector SouthEast(26000, 15000, 0), NorthEast(26000, 25000, 0), NorthWest(-6000, 25000, 0), SouthWest(-6000, 15000, 0);
		// The pieces are listed in the direction of travel. The two rows of platforms close the
		// gaps, the northern one between pieces 2 and 3 and the southern one between 5 and 0.
		const TArray<AKRBuildableRailroadTrack*> Ring = { LayTrack(*World, FVector(20000, 15000, 0), SouthEast),
			LayCurve(*World, SouthEast, East, NorthEast, West), LayTrack(*World, NorthEast, North.Entry), LayTrack(*World, FVector(0, 25000, 0), NorthWest),
			LayCurve(*World, NorthWest, West, SouthWest, East), LayTrack(*World, SouthWest, South.Entry) };
		for (AKRBuildableRailroadTrack* const Track : Ring)
		{
			// All pieces are laid in the direction of travel, so the same connection serves for
			// each signal.
			PlaceSignal(Track->GetConnection(1));
		}
		for (int32 Index = 0; Index < 2; ++Index)
		{
			AKRBuildableTrainPlatformCargo* const Source = South.GetCargo(Index);
			AKRBuildableTrainPlatformCargo* const Target = North.GetCargo(Index);
			Source->SetIsInLoadMode(true);
			Target->SetIsInLoadMode(false);
			// Storages stand outside the ring: the mines at Y 11000, south of the southern row,
			// and the goods at Y 29000, north of the northern one.
			const FVector Aside(0, 4000, 0);
			AKRBuildableStorage* const Mine = SpawnStorage(*World, Source->GetActorLocation() - Aside, Ore(), 1000);
			AKRBuildableStorage* const Goods = SpawnStorage(*World, Target->GetActorLocation() + Aside);
			SpawnBeltRun(*World, SlowBelt, Mine->GetActorLocation(), { 800.f }, GetOutput(Mine), GetInput(Source));
			SpawnBeltRun(*World, FastBelt, Goods->GetActorLocation(), { 800.f }, GetOutput(Target), GetInput(Goods));
		}
		// Each train starts on a piece of its own, 1000 units short of its full length.
		for (const int32 Index : { 1, 2, 4 })
		{
			Schedule(PlaceTrain(Ring[Index], Ring[Index]->GetLength() - 1000.f, TEXT("DHH")), { South.Station, North.Station });
		}
	}

	/** Three trucks carry clay between two stations. A fourth one crosses their path. */
	void BuildRoads()
	{
		// Road coordinates are relative to a corner far from the railroad and the airway, so the
		// whole site can be moved here.
		const auto At = [](double X, double Y) { return FVector(-38000 + X, -35000 + Y, 0); };
		const auto BuildStation = [&](const FVector& Location, double Yaw)
		{
			return SpawnBuilding<AKRBuildableDockingStation>(
				*World, LoadContentClass(TEXT("WheeledVehicles/Build_Wainhouse")), FTransform(FRotator(0, Yaw, 0), Location));
		};
		AKRBuildableDockingStation* const Source = BuildStation(At(0, 0), 0);
		AKRBuildableDockingStation* const Target = BuildStation(At(0, 6000), 180);
		// The source keeps the mode in which it is built; only the target is switched to
		// unloading.
		Target->SetIsInLoadMode(false);
		AKRBuildableStorage* const Pit = SpawnStorage(*World, At(-2000, -600), Clay(), 1600);
		AKRBuildableStorage* const Bunker = SpawnStorage(*World, At(-2000, -2000), Peat(), 500);
		AKRBuildableStorage* const Goods = SpawnStorage(*World, At(-2000, 6500));
		SpawnBeltRun(*World, SlowBelt, At(-1800, -600), { 1000.f }, GetOutput(Pit), GetInput(Source));
		SpawnBeltRun(*World, SlowBelt, At(-1800, -2000), { 1000.f }, GetOutput(Bunker), GetInput(Source, 1));
		SpawnBeltRun(*World, SlowBelt, At(-1800, 6500), { 1000.f }, GetOutput(Target), GetInput(Goods));

		// The points at (0, 0) and (0, 6000) are the places of the two stations.
		AKRDrivingTargetList* const Loop = LayPath(*World,
			{ { At(-3000, 0) }, { At(0, 0), 0 }, { At(3000, 0) }, { At(4500, 3000) }, { At(3000, 6000) }, { At(0, 6000), 0 }, { At(-3000, 6000) },
				{ At(-4500, 3000) } });
		// Each start is a point of the loop, so a truck begins on its path and away from the
		// others.
		for (const FVector& Start : { At(-4500, 3000), At(4500, 3000), At(-3000, 6000) })
		{
			Launch(*Loop, Start);
		}
		// The leg from (3000, 3000) to (6500, 3000) runs through (4500, 3000), a point of the
		// loop. The leg from (6500, 1000) to (3000, 1500) cuts the loop a second time, between
		// (3000, 0) and (4500, 3000).
		Launch(*LayPath(
				   *World, { { At(3000, 3000) }, { At(6500, 3000) }, { At(9000, 3000), 0, 5.f }, { At(9000, 1000) }, { At(6500, 1000) }, { At(3000, 1500) } }),
			At(9000, 1000));
	}

	void Launch(AKRDrivingTargetList& Path, const FVector& Location)
	{
		AKRWheeledVehicle* const Truck = SpawnTruck(*World, Location);
		// The new truck gets one frame before it is sent off. What has been built so far already
		// runs during that frame, while the rest is still to come.
		Tick();
		DrivePath(*Truck, Path);
	}

	/** Three drones bring plates to one station, where they have to queue. */
	void BuildAirway()
	{
		const auto BuildStation = [&](const FVector& Location)
		{
			auto* const Station = SpawnBuilding<AKRBuildableDroneStation>(*World, TEXT("Drones/Build_Dovecote"), Location);
			Station->GetFuelInventory()->AddStack(FInventoryStack(100, Peat()));
			return Station;
		};
		// The hub gets no drone. Tests tell it from the other stations by that.
		const AKRBuildableDroneStation* const Hub = BuildStation(FVector(20000, -20000, 0));
		for (const FVector& Location : { FVector(5000, -35000, 0), FVector(20000, -38000, 0), FVector(35000, -35000, 0) })
		{
			AKRBuildableDroneStation* const Station = BuildStation(Location);
			// Three stations with 300 plates each make the 900 that ExpectAllItems counts.
			Station->GetInputInventory()->AddStack(FInventoryStack(300, Plate()));
			Station->SetStationDrone((*World)->SpawnActor<AKRDroneVehicle>(
				LoadContentClass(TEXT("Drones/Vehicle_TinDove")), Station->GetDroneDockingLocation(), FRotator::ZeroRotator));
			Station->GetInfo()->PairStation(Hub->GetInfo());
		}
	}

	/** Brings back the power, which is not saved without a generator. */
	void ConnectPower()
	{
		// Works on the actors that stand at the moment, so it has to run after everything is built
		// and again after each load that is to go on running.
		for (TActorIterator<AKRBuildableFactory> It(*World); It; ++It)
		{
			if (It->IsA<AKRBuildableDockingStation>() || It->IsA<AKRBuildableDroneStation>())
			{
				GivePower(*It);
			}
		}
		// All tracks form one ring, so the track of any one station will do.
		PowerTracks(FindActor<AKRBuildableRailroadStation>(*World)->GetRailroadTrack());
	}

	/** Returns the saved values of every actor that is saved. */
	FSavedValues GetAllValues() const
	{
		const auto IsKept = [](const AActor* Actor, const FString& Path)
		{
			const AKRDroneVehicle* const Drone = Cast<AKRDroneVehicle>(Actor);
			// While nobody looks, a drone on a pad stands where it would land.
			const bool bIsOnPad = Drone && Drone->GetCurrentDockingState() != EDroneDockingState::DS_UNDOCKED;
			// A drone that has just arrived somewhere is sent there once more.
			const bool bIsInstruction = Path.StartsWith(TEXT("DroneMovement.")) && !Path.Contains(TEXT("mCurrentPath"));
			// For a drone, "DroneMovement.mCurrentPath" is compared and the other values of its
			// movement are not. "Location" is left out only while the drone is not undocked.
			return !bIsInstruction && !(bIsOnPad && Path == TEXT("Location"));
		};
		FSavedValues All;
		for (TActorIterator<AActor> It(*World); It; ++It)
		{
			// The class is asked first, because the Execute_ call demands an object that
			// implements the interface.
			if (It->GetClass()->ImplementsInterface(UKRSaveInterface::StaticClass()) && IKRSaveInterface::Execute_ShouldSave(*It))
			{
				for (const auto& [Path, Value] : GetValuesThatALoadKeeps(*It))
				{
					// The name of the actor is part of the key, so an actor that comes back under
					// another name shows up as a difference. Those for which that is normal are in
					// ValuesThatAreMadeAnew.
					const FString FullPath = It->GetName() + TEXT(".") + Path;
					if (!IsExcepted(FullPath, ValuesThatAreMadeAnew) && IsKept(*It, Path))
					{
						All.Add(FullPath, Value);
					}
				}
			}
		}
		return All;
	}

	// Works for the world of the server and for that of a client. A train has one entry for the
	// whole, not one for each of its cars.
	static TArray<UKRActorRepresentation*> FindVehiclesOnMap(UWorld* World)
	{
		using enum ERepresentationType;
		TArray<UKRActorRepresentation*> Representations;
		AKRActorRepresentationManager::Get(World)->GetAllActorRepresentations(Representations);
		return Representations.FilterByPredicate(
			[](const UKRActorRepresentation* Each)
			{
				const ERepresentationType Type = Each->GetRepresentationType();
				return Type == RT_Train || Type == RT_Vehicle || Type == RT_Drone;
			});
	}

	void ExpectAllItems()
	{
		// Two mines with 1000 ore each, one pit with 1600 clay and three stations with 300 plates
		// each. Goods only change places, so the totals hold in any frame, even halfway through a
		// transfer.
		EXPECT_EQ(CountItems(*World, Ore()), 2000);
		EXPECT_EQ(CountItems(*World, Clay()), 1600);
		EXPECT_EQ(CountItems(*World, Plate()), 900);
	}

	/** Counts the stops, points and trips of each vehicle, by its name. */
	void CountProgress()
	{
		// The first call for a name stores the place and adds nothing, and each later change adds
		// one: the places 0, 0, 1, 0 give 2. Names serve as keys because a load replaces the
		// actors. A change that is undone between two calls is not noticed.
		const auto Count = [this](const AActor* Vehicle, int32 Place)
		{
			int32& Last = LastPlaces.FindOrAdd(Vehicle->GetName(), Place);
			Progress.FindOrAdd(Vehicle->GetName()) += Last != Place;
			Last = Place;
		};
		for (TActorIterator<AKRTrain> It(*World); It; ++It)
		{
			// A failure leaves only this method, not the test, and the trucks and drones are then
			// not counted in this call.
			ASSERT_FALSE(It->IsDerailed());
			Count(*It, It->GetTimeTable()->GetCurrentStop());
		}
		for (TActorIterator<AKRWheeledVehicle> It(*World); It; ++It)
		{
			Count(*It, It->GetTargetList(false)->FindTargetIndex(It->GetInfo()->GetTarget()));
		}
		for (TActorIterator<AKRDroneVehicle> It(*World); It; ++It)
		{
			// The place is 1 at home, 0 at another station and -1 in the air. A round trip reads
			// 1, -1, 0, -1, 1 and so counts as four changes.
			Count(*It, It->GetDockedStation() ? It->GetDockedStation() == It->GetHomeStation() : -1);
		}
	}

	/** Builds everything, and lets it run. */
	void BuildTransport()
	{
		BuildRailroad();
		BuildRoads();
		BuildAirway();
		// Comes last, because it gives power to stations that already stand.
		ConnectPower();
	}

	void ExpectProgress(int32 MinProgress)
	{
		// Three trains, four trucks and three drones. Another number means that a vehicle was
		// missing, was doubled or changed its name.
		EXPECT_EQ(Progress.Num(), 10);
		for (const auto& [Name, Num] : Progress)
		{
			EXPECT_GE(Num, MinProgress) << TCHAR_TO_UTF8(*Name);
		}
	}

	// Each load opens another world, so this has to be set anew before a helper is used, and
	// pointers to actors of the world before must not be used any more. The arrow on World reaches
	// the test world, and (*World)-> the world of the engine.
	FTestWorld* World = nullptr;
	TMap<FString, int32> LastPlaces, Progress;
};

TEST_F(TransportSaves, NothingIsLostDoubledOrStuckWhateverTheMomentOfTheSave)
{
	World = &Open();
	BuildTransport();
	FRandomStream Random(SeedOf(1));
	for (int32 Round = 0; Round < 12; ++Round)
	{
		SCOPED_TRACE(Round);
		// Between 1 and 600 frames pass, so the saves fall into different moments of loading,
		// docking and driving.
		for (int32 Frame = Random.RandRange(1, 600); Frame > 0; --Frame)
		{
			Tick();
		}
		ExpectAllItems();
		Save(*World);
		// No frame passes between the save and this reading, so both show the same moment.
		const FSavedValues Saved = GetAllValues();
		CloseWorld(*World);
		// Clears away the objects of the closed world before the next one is loaded.
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		World = &Open(TEXT("?loadgame=Restart"));
		// Has to come before ConnectPower and the frames below, which change the values.
		EXPECT_EQ(DescribeDifferences(Saved, GetAllValues()), FString());
		ExpectAllItems();
		ConnectPower();
		Tick();
		Tick();
		EXPECT_TRUE(NetworksMatchConnections(*World));
	}
	// Progress is counted only from here on, after the last load. A vehicle that one of the twelve
	// loads has left stuck would have too few changes.
	for (int32 Second = 0; Second < 400; ++Second)
	{
		Advance(1.0);
		CountProgress();
	}
	ExpectAllItems();
	ExpectProgress(3);
}

TEST_F(TransportSaves, StationsLoseTheSurplusInfosOfOlderSaves)
{
	// Copies from blueprints had such infos.
	World = &Open();
	BuildTransport();
	for (AKRBuildableDockingStation* const Station : TActorRange<AKRBuildableDockingStation>(*World))
	{
		(*World)->SpawnActor<AKRDockingStationInfo>()->Init(Station);
	}
	// Will hold the second info of the hub, the only station without a drone.
	AKRDroneStationInfo* Surplus = nullptr;
	for (AKRBuildableDroneStation* const Station : TActorRange<AKRBuildableDroneStation>(*World))
	{
		const bool bIsHub = !Station->GetStationDrone();
		AKRDroneStationInfo* const Info = (*World)->SpawnActor<AKRDroneStationInfo>();
		Info->SetStation(Station);
		Surplus = bIsHub ? Info : Surplus;
	}
	// Needs a loop of its own, because the hub may come after other stations, and its second info
	// is known only when the first loop is done. The pairs now lead to the surplus info, so the
	// load has to turn them to the one that stays.
	for (AKRBuildableDroneStation* const Station : TActorRange<AKRBuildableDroneStation>(*World))
	{
		if (Station->GetStationDrone())
		{
			Station->GetInfo()->PairStation(Surplus);
		}
	}
	AKRTrainStationIdentifier* Scheduled = nullptr;
	for (AKRBuildableRailroadStation* const Station : TActorRange<AKRBuildableRailroadStation>(*World))
	{
		Scheduled = (*World)->SpawnActor<AKRTrainStationIdentifier>();
		Scheduled->SetStation(Station);
	}
	FTimeTableStop Stop;
	Stop.Station = Scheduled;
	// One train now has a stop that refers to a surplus identifier, so that one is still in use
	// after the load.
	EXPECT_TRUE(FindActor<AKRTrain>(*World)->GetTimeTable()->AddStop(0, Stop));

	// The pointers gathered above belong to the old world and end here.
	World = &Restart(*World);
	EXPECT_EQ(CountActors<AKRDockingStationInfo>(*World), CountActors<AKRBuildableDockingStation>(*World));
	EXPECT_EQ(CountActors<AKRDroneStationInfo>(*World), CountActors<AKRBuildableDroneStation>(*World));
	// Two stations and the identifier in the time table make three.
	EXPECT_EQ(CountActors<AKRTrainStationIdentifier>(*World), CountActors<AKRBuildableRailroadStation>(*World) + 1) << "A train still needs one.";
	for (AKRBuildableDroneStation* const Station : TActorRange<AKRBuildableDroneStation>(*World))
	{
		const AKRDroneStationInfo* const Paired = Station->GetInfo()->GetPairedStation();
		// A station with a drone has to be paired with the very info that the other station holds
		// itself. For the hub the left side is false, so it must have no such pair.
		EXPECT_EQ(Station->GetStationDrone() != nullptr, Paired && Paired->GetStation()->GetInfo() == Paired);
	}
}

TEST_F(TransportSaves, ACopyOfAStationFromAnOlderBlueprintHasOneInfo)
{
	World = &Open();
	AKRBlueprintSubsystem& Blueprints = *AKRBlueprintSubsystem::Get(World->Get());
	const TCHAR* const ExcludedClasses = TEXT("mBlacklistedBlueprintCollectClasses");
	// Keeps a copy of the list, because the list itself is emptied for writing and put back
	// afterwards.
	const auto Excluded = ValueOf<TArray<TSubclassOf<UObject>>>(&Blueprints, ExcludedClasses);
	for (const TCHAR* const Package : { TEXT("WheeledVehicles/Build_Wainhouse"), TEXT("Drones/Build_Dovecote"), TEXT("Railroad/Build_Halt") })
	{
		UClass* const Class = LoadContentClass(Package);
		FBlueprintRecord Record;
		Record.BlueprintName = Class->GetName();
		FBlueprintHeader Header;
		SetValue(&Blueprints, ExcludedClasses, TArray<TSubclassOf<UObject>>()); // So the file holds the infos.
		ASSERT_TRUE(Blueprints.WriteBlueprintToArchive(Record, FTransform::Identity, { Build(*World, Class, FVector::ZeroVector) }, FIntVector(8), Header));
		// The list is back before the copy is placed, so that only the file is like an older one,
		// not the loading.
		SetValue(&Blueprints, ExcludedClasses, Excluded);
		UKRBlueprintDescriptor* const Descriptor = Blueprints.CreateBlueprintDescriptor(Record, Header, true);
		Tick();
		TArray<AKRBuildable*> Copies;
		// The copy stands 20000 units from its original, which stays in the world and counts
		// below.
		Blueprints.LoadStoredBlueprint(Descriptor, FTransform(FVector(0, 20000, 0)), Copies);
		EXPECT_FALSE(Copies.IsEmpty());
	}
	Advance(0.2);
	// One info for the original and one for the copy. A third would mean that the copy has kept
	// the info from the file beside its own.
	EXPECT_EQ(CountActors<AKRDockingStationInfo>(*World), 2);
	EXPECT_EQ(CountActors<AKRDroneStationInfo>(*World), 2);
	EXPECT_EQ(CountActors<AKRTrainStationIdentifier>(*World), 2);
}

TEST_F(TransportSaves, VehiclesCrossGroundThatStreamsInAndOutAndStayOnTheMapOfEveryClient)
{
	// Makes the content folder beside the tests known to the engine, so that the map in it can be
	// opened by a package path.
	FPackageName::RegisterMountPoint(TEXT("/SweepTests/"), FPaths::ProjectDir() + TEXT("Tests/Whole/Sweeps/Content/"));
	World = &OpenWorld(TEXT("/SweepTests/Plates"));
	BuildTransport();
	const FVector Meadow(10000, 10000, 0);
	FTestWorld* const Clients[] = { &JoinAt(*World, Meadow, TEXT("?Name=Ada")), &JoinAt(*World, Meadow, TEXT("?Name=Ben")) };

	TMap<FString, TArray<FVector>> Places; // Where the map of the server has shown each vehicle in the last seconds.
	TSet<int32> NumLoadedLevels;
	FRandomStream Random(SeedOf(2));
	for (int32 Second = 0; Second < 400; ++Second)
	{
		SCOPED_TRACE(Second);
		// Happens in the seconds 0, 15, 30 and so on up to 390, which makes 27 visits. The other
		// player stays where he is, so the two clients have different ground and vehicles around
		// them.
		if (Second % 15 == 0)
		{
			// One of the players visits a vehicle.
			TArray<AKRVehicle*> Vehicles;
			for (TActorIterator<AKRVehicle> It(*World); It; ++It)
			{
				Vehicles.Add(*It);
			}
			// Beside and above the vehicle, so that the player does not land on it.
			const FVector Place = Vehicles[Random.RandHelper(Vehicles.Num())]->GetActorLocation() + FVector(0, 1500, 500);
			const FTestWorld& Client = *Clients[Random.RandHelper(2)];
			FWalkerFixture::Place(CastChecked<ACharacter>(GetServerController(Client)->GetPawn()), Place);
			FWalkerFixture::Place(CastChecked<ACharacter>(Client.GetPlayer()->GetPawn()), Place);
		}
		Advance(1.0);
		CountProgress();
		NumLoadedLevels.Add((*World)->GetLevels().Num());
		for (const UKRActorRepresentation* const Representation : FindVehiclesOnMap(*World))
		{
			TArray<FVector>& Trail = Places.FindOrAdd(Representation->GetName());
			// The newest place comes first, and cutting the list to four drops the oldest. A
			// client may thus lag behind the server by some three seconds.
			Trail.Insert(Representation->GetActorLocation(), 0);
			Trail.SetNum(FMath::Min(Trail.Num(), 4));
		}
		for (FTestWorld* const Client : Clients)
		{
			const TArray<UKRActorRepresentation*> Seen = FindVehiclesOnMap(*Client);
			// The map has to show all ten, also those too far away for the client to have their
			// actors.
			EXPECT_EQ(Seen.Num(), 10);
			for (const UKRActorRepresentation* const Representation : Seen)
			{
				constexpr double LongestWayOfASecond = 7000.0;
				const auto IsThere = [Representation](const FVector& Place)
				{ return FVector::Dist(Place, Representation->GetActorLocation()) < LongestWayOfASecond; };
				// Server and client entries are matched by name. A name that the server has not
				// shown gets an empty trail, which fails.
				EXPECT_TRUE(Places.FindOrAdd(Representation->GetName()).ContainsByPredicate(IsThere))
					<< TCHAR_TO_UTF8(*Representation->GetRepresentationText().ToString());
			}
		}
		// Also catches a derailed train, since the assertion in CountProgress leaves only that
		// method.
		if (HasFailure())
		{
			return;
		}
	}
	// At least three different numbers of levels prove that ground came and went. Otherwise the
	// test would pass without any streaming.
	EXPECT_GT(NumLoadedLevels.Num(), 2);
	ExpectAllItems();
	ExpectProgress(3);
}

TEST_F(TransportSaves, AClientWhoHasWanderedAboutSeesWhatANewcomerSees)
{
	World = &Open();
	BuildTransport();
	// Near the southern platforms, the northern platforms, the loading station of the trucks and
	// the hub of the drones.
	const FVector Sites[] = { FVector(18000, 13000, 0), FVector(-2000, 23000, 0), FVector(-38000, -33000, 0), FVector(20000, -22000, 0) };
	FTestWorld& Wanderer = JoinAt(*World, Sites[0], TEXT("?Name=Ada"));

	struct FView
	{
		FVector Place;
		FString VisibleMeshes;
	};
	const auto LookAround = [&](const FTestWorld& Client)
	{
		// The actor of the server is the key for both clients, so their copies can be compared
		// although they are different objects. An actor without a copy on the client has no entry.
		TMap<const AActor*, FView> Views;
		for (TActorIterator<AActor> It(*World); It; ++It)
		{
			const bool bIsWatched = It->IsA<AKRVehicle>() || It->IsA<AKRWheeledVehicleInfo>() || It->IsA<AKRBuildableTrainPlatform>();
			if (AActor* const Copy = bIsWatched ? Cast<AActor>(FindOnClient(Client, *It)) : nullptr)
			{
				FView& View = Views.Add(*It, { Copy->GetActorLocation(), FString() });
				for (const UMeshComponent* const Mesh : TInlineComponentArray<UMeshComponent*>(Copy))
				{
					View.VisibleMeshes += Mesh->IsRegistered() && Mesh->IsVisible() ? Mesh->GetName() + TEXT(" ") : FString();
				}
			}
		}
		return Views;
	};

	int32 NumCompared = 0;
	for (int32 Round = 0; Round < 8; ++Round)
	{
		// Eight rounds visit each of the four sites twice, so the wanderer also returns to places
		// that he has left.
		const FVector& Site = Sites[Round % 4];
		FWalkerFixture::Place(CastChecked<ACharacter>(GetServerController(Wanderer)->GetPawn()), Site);
		FWalkerFixture::Place(CastChecked<ACharacter>(Wanderer.GetPlayer()->GetPawn()), Site);
		// The stay grows from 15 to 22 seconds, so the second visit meets the traffic at another
		// moment.
		Advance(15.0 + Round);
		FTestWorld& Newcomer = JoinAt(*World, Site + FVector(300, 0, 0), TEXT("?Name=Ben"));
		Advance(8.0);
		// Index 0 is the wanderer and index 1 the newcomer, here and in the second look two
		// seconds later.
		const TMap<const AActor*, FView> Before[] = { LookAround(Wanderer), LookAround(Newcomer) };
		Advance(2.0);
		const TMap<const AActor*, FView> After[] = { LookAround(Wanderer), LookAround(Newcomer) };
		for (const auto& [Actor, View] : After[0])
		{
			// What moves or changes may be a moment ahead at one of them.
			const auto StandsStill = [&](int32 Client)
			{
				const FView* const First = Before[Client].Find(Actor);
				const FView* const Second = After[Client].Find(Actor);
				return First && Second && First->Place.Equals(Second->Place, 1.0) && First->VisibleMeshes == Second->VisibleMeshes;
			};
			// This also makes sure that the newcomer has an entry for the actor, which the lookups
			// below need.
			if (StandsStill(0) && StandsStill(1))
			{
				++NumCompared;
				EXPECT_LT(FVector::Dist(View.Place, After[1][Actor].Place), 20.0) << TCHAR_TO_UTF8(*Actor->GetName()) << " in round " << Round;
				EXPECT_EQ(View.VisibleMeshes, After[1][Actor].VisibleMeshes) << TCHAR_TO_UTF8(*Actor->GetName()) << " in round " << Round;
			}
		}
		// The next round needs a client that joins afresh.
		CloseWorld(Newcomer);
	}
	// Guards against a filter that leaves nothing to compare.
	EXPECT_GT(NumCompared, 50);
}

/** A player sits in a vehicle when the world is saved. */
class SeatSaves : public FSweepFixture
{
public:
	static inline const FVector Site{ -20000.0, -20000.0, 0.0 };

	AKRCharacterPlayer* FindBody() const
	{
		TActorIterator<AKRCharacterPlayer> It(*Server);
		AKRCharacterPlayer* const Body = It ? *It : nullptr;
		// Moving the iterator on must find no second body. This holds while the player sits in a
		// vehicle too, as his body stays in the world.
		EXPECT_TRUE(Body && !++It) << "There is one body.";
		return Body;
	}

	FTestWorld* Server = nullptr;
};

TEST_F(SeatSaves, APlayerFindsHisBodyInTheSeatAndGetsOutWithHisBelongings)
{
	UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
	for (UClass* const Class : VehicleClasses)
	{
		if (Class->IsChildOf<AKRDroneVehicle>() || Class->IsChildOf<AKRFreightWagon>())
		{
			continue; // They have no seat.
		}
		// Either the player is gone when the world is saved and his body sits there alone, or he
		// is still connected and leaves only after the save.
		for (const bool bLeavesBefore : { false, true })
		{
			SCOPED_TRACE(testing::PrintToString(Class->GetName()) + (bLeavesBefore ? " left before the save" : " left by the save"));
			Server = &Open();
			FTestWorld& Client = JoinAt(*Server, Site, TEXT("?Name=Ada"));
			// The seven pieces mark the body. They are counted again after the player has got out.
			FindBody()->GetInventory()->AddStack(FInventoryStack(7, Clay));
			AKRVehicle* const Vehicle = CastChecked<AKRVehicle>(SpawnVehicle(*Server, Class, Site + FVector(0.0, 500.0, 0.0)));
			Advance(1.0);
			ASSERT_TRUE(Vehicle->DriverEnter(FindBody()));
			Advance(0.5);
			if (bLeavesBefore)
			{
				CloseWorld(Client);
				Advance(0.5);
			}
			Save(*Server);
			if (!bLeavesBefore)
			{
				CloseWorld(Client);
			}
			CloseWorld(*Server);
			CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);

			Server = &Open(TEXT("?loadgame=Restart"));
			const AKRVehicle* const Loaded = FindActor<AKRVehicle>(*Server);
			ASSERT_TRUE(Loaded);
			// The body has to sit in the seat before anybody has joined the loaded world.
			EXPECT_EQ(Loaded->GetDriver(), FindBody());
			// The same name as before, so that the player gets his old body. He comes back in
			// control of the vehicle, so waiting for a body of his own would be wrong here.
			FTestWorld& Returned = OpenClient(*Server, TEXT("?Name=Ada"), { .bWaitForBody = false });
			ASSERT_TRUE(AdvanceUntil([&] { return Returned.GetPlayer() && Cast<AKRVehicle>(Returned.GetPlayer()->GetPawn()); }, 10.0));
			Advance(1.0);
			EXPECT_EQ(Loaded->GetDriver(), FindBody());
			FTestKeys(*this, Returned.GetPlayer()).Tap(EKeys::E);
			// The client has control of the body again only after the server has answered the key,
			// so this may take up to five seconds.
			ASSERT_TRUE(AdvanceUntil([&] { return Returned.GetPlayer()->GetPawn()->IsA<AKRCharacterPlayer>(); }, 5.0));
			EXPECT_FALSE(Loaded->GetDriver());
			EXPECT_EQ(FindBody()->GetInventory()->GetNumItems(Clay), 7);
			// Measured without the height, because the vehicle and the body may rest at different
			// levels.
			EXPECT_LT(FVector::Dist2D(FindBody()->GetActorLocation(), Loaded->GetActorLocation()), 1000.0);
			CloseWorld(Returned);
			CloseWorld(*Server);
		}
	}
}
