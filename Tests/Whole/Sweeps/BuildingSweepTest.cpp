#include "Buildables/KRBuildableDroneStation.h"
#include "Buildables/KRBuildableRailroadSwitchControl.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "Buildables/KRBuildableWire.h"
#include "Containers/StringConv.h"
#include "Drones/KRDroneVehicle.h"
#include "EngineUtils.h"
#include "FindActor.h"
#include "Lightweights.h"
#include "Math/RandomStream.h"
#include "NetworkAudit.h"
#include "Power/KRCircuitConnectionComponent.h"
#include "Railroad/KRRailroadVehicle.h"
#include "Rendering/KRProximitySubsystem.h"
#include "SampleFactory.h"
#include "WheeledVehicles/KRVehicle.h"
#include "SweepFixture.h"
#include "UObject/UObjectHash.h"
#include "SeedOf.h"

namespace
{
	/** Parts of the names of classes whose number may grow. */
	const FException ClassesThatStay[] = {
		{ TEXT("ReplicationGraphNode"), TEXT("The grid keeps the cells that it has once needed, and the players start at random places.") },
		{ TEXT("Weather_"), TEXT("The sky keeps one reaction for each kind of weather that it has drawn.") },
	};

	/** Parts of the names of building classes that are gone after a load. */
	const FException ClassesThatAreNotSaved[] = {
		{ TEXT("Build_Calendar"), TEXT("Every HUB that is loaded spawns a new one, which copies its state from the event subsystem.") },
		{ TEXT("Build_Skittles"), TEXT("Every HUB that is loaded spawns a new one.") },
	};

	/** The number of objects in a world, by the name of their class. */
	using FCensus = TMap<FString, int32>;

	/** Collects garbage and counts what is left. */
	FCensus TakeCensus(UWorld* World)
	{
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		FCensus Census;
		ForEachObjectWithOuter(World, [&Census](UObject* Object) { ++Census.FindOrAdd(Object->GetClass()->GetName()); });
		return Census;
	}

	FString DescribeObjectsLeft(UWorld* World, const FCensus& Before)
	{
		FString Lines;
		for (const auto& [Class, Num] : TakeCensus(World))
		{
			if (Num > Before.FindRef(Class) && !IsExcepted(Class, ClassesThatStay))
			{
				Lines += FString::Printf(TEXT("%d of %s\n"), Num - Before.FindRef(Class), *Class);
			}
		}
		return Lines;
	}

	/** Returns the world's building or vehicle of exactly this class, or null. For a lightweight building, this is its temporary. */
	AActor* FindOfClass(UWorld* World, UClass* Class)
	{
		const int32 Index =
			FindLightweights(World, Class).IndexOfByPredicate([](const FRuntimeBuildableInstanceData& Lightweight) { return Lightweight.IsValid(); });
		if (Index != INDEX_NONE)
		{
			FLightweightBuildableInstanceRef Reference;
			Reference.Initialize(&LightweightsOf(World), Class, Index);
			return Reference.SpawnTemporaryBuildable();
		}
		for (TActorIterator<AActor> It(World, Class); It; ++It)
		{
			const AKRBuildable* const Building = Cast<AKRBuildable>(*It);
			if (It->GetClass() == Class && It->HasActorBegunPlay() && !(Building && Building->GetIsLightweightTemporary()))
			{
				return *It;
			}
		}
		return nullptr;
	}
}

/** Takes every building class and every vehicle class of the content through its whole life, each in a world of its own so that a fault names its class. */
class BuildingSweep : public FSweepFixture
{
public:
	/** Within sight of all resources of the map. */
	static inline const FVector Site{ -20000.0, -20000.0, 0.0 };

	/** The objects of a server and of its client while no building stands. */
	FCensus EmptyServer, EmptyClient;

	void ExpectSeen(FTestWorld& Server, FTestWorld& Client, UClass* Class)
	{
		Advance(1.0);
		EXPECT_TRUE(NetworksMatchConnections(Server));
		ASSERT_TRUE(AdvanceUntil([&] { return FindOfClass(Client, Class) != nullptr; }, 5.0)) << "The client does not see it.";
		ASSERT_TRUE(FindOfClass(Server, Class));
		EXPECT_TRUE(FindOfClass(Client, Class)->GetActorLocation().Equals(FindOfClass(Server, Class)->GetActorLocation(), 1.0));
	}

	AActor* Spawn(UWorld* World, UClass* Class, const FVector& Location) const
	{
		return VehicleClasses.Contains(Class) ? SpawnVehicle(World, Class, Location) : Build(World, Class, Location);
	}

	/** Dismantles the actor with its children, and then what was built for it: the poles of a wire, a track, or the station of a drone. */
	void Dismantle(FTestWorld& Server, UClass* Class)
	{
		AActor* const Actor = FindOfClass(Server, Class);
		ASSERT_TRUE(Actor);
		TArray<AActor*> Actors;
		IKRDismantleInterface::Execute_GetChildDismantleActors(Actor, Actors);
		Actors.Add(Actor);
		if (const AKRBuildableWire* const Wire = Cast<AKRBuildableWire>(Actor))
		{
			Actors.Append({ Wire->GetConnection(0)->GetOwner(), Wire->GetConnection(1)->GetOwner() });
		}
		else if (const auto* const Lever = Cast<AKRBuildableRailroadSwitchControl>(Actor))
		{
			Actors.Add(Lever->GetParentBuildableActor());
		}
		else if (const auto* const OnTrack = Cast<AKRRailroadVehicle>(Actor))
		{
			Actors.Add(OnTrack->GetTrackPosition().GetTrack());
		}
		else if (const auto* const Drone = Cast<AKRDroneVehicle>(Actor))
		{
			Actors.Add(Drone->GetHomeStation());
		}
		for (AActor* const Each : Actors)
		{
			IKRDismantleInterface::Execute_Dismantle(Each);
		}
		Advance(3.0, 0.1f);
	}

	void ExpectDismantledWithoutTrace(FTestWorld& Server, FTestWorld& Client, UClass* Class)
	{
		Dismantle(Server, Class);
		EXPECT_FALSE(FindOfClass(Server, Class));
		EXPECT_FALSE(FindOfClass(Client, Class));
		EXPECT_TRUE(NetworksMatchConnections(Server));
		EXPECT_EQ(DescribeObjectsLeft(Server, EmptyServer), FString()) << "on the server";
		EXPECT_EQ(DescribeObjectsLeft(Client, EmptyClient), FString()) << "on the client";
	}

	/** Spawns, saves and dismantles an actor while a client watches. Returns what was saved. */
	FSavedValues LiveAsNew(UClass* Class)
	{
		FTestWorld& Server = Open();
		FTestWorld& Client = JoinAt(Server, Site);

		// The first actor of a class brings what all of them share, such as instance managers and pools. Those stay.
		Spawn(Server, Class, Site);
		ExpectSeen(Server, Client, Class);
		Dismantle(Server, Class);
		AKRProximitySubsystem::GetProximitySubsystem(Server.Get()); // A nest of creatures makes it after a while.
		EmptyServer = TakeCensus(Server);
		EmptyClient = TakeCensus(Client);

		Spawn(Server, Class, Site + FVector(2000.0, 0.0, 0.0));
		ExpectSeen(Server, Client, Class);
		Save(Server);
		const AActor* const Actor = FindOfClass(Server, Class);
		const FSavedValues Saved = Actor ? GetValuesThatALoadKeeps(Actor) : FSavedValues();
		ExpectDismantledWithoutTrace(Server, Client, Class);
		CloseWorld(Client);
		CloseWorld(Server);
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		return Saved;
	}

	void LiveAsLoaded(UClass* Class, const FSavedValues& Saved)
	{
		SCOPED_TRACE("after the load");
		FTestWorld& Server = Open(TEXT("?loadgame=Restart"));
		const AActor* const Actor = FindOfClass(Server, Class);
		if (IsExcepted(Class->GetName(), ClassesThatAreNotSaved))
		{
			EXPECT_FALSE(Actor);
			CloseWorld(Server);
			return;
		}
		EXPECT_EQ(DescribeDifferences(Saved, Actor ? GetValuesThatALoadKeeps(Actor) : FSavedValues()), FString());

		FTestWorld& Client = JoinAt(Server, Site);
		ExpectSeen(Server, Client, Class);
		ExpectDismantledWithoutTrace(Server, Client, Class);
		CloseWorld(Client);
		CloseWorld(Server);
	}
};

class BuildingClassSweep : public TSlicedSweep<BuildingSweep>
{};
INSTANTIATE_TEST_SUITE_P(Slice, BuildingClassSweep, testing::Range(0, NumSweepSlices));

TEST_P(BuildingClassSweep, EveryClassIsSeenSavedLoadedAndDismantledWithoutAWarningOrAnObjectLeft)
{
	TArray<UClass*> Classes = VehicleClasses;
	Classes.Append(BuildingClasses);
	for (UClass* const Class : TakeSlice(Classes))
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(*Class->GetName()));
		const FLogLines Log;
		LiveAsLoaded(Class, LiveAsNew(Class));
		EXPECT_EQ(DescribeWarnings(Log), FString());
	}
}

// A building that stands alone saves mostly defaults. These have links, stock and progress.
TEST_F(BuildingSweep, TheBuildingsOfAWorkingFactoryAreLoadedWithTheValuesThatWereSaved)
{
	constexpr double LongerThanAnyPause = 6.0; // A machine that stops rests for 5 seconds.
	FTestWorld& World = Open(TEXT("?SampleFactory"));
	Advance(90.0);
	Save(World);
	const FSavedValues Saved = GetValuesOfBuildings(World);
	ASSERT_FALSE(Saved.IsEmpty());
	Advance(LongerThanAnyPause);
	const FSavedValues Later = GetValuesOfBuildings(World);
	CloseWorld(World);

	FTestWorld& Loaded = Open(TEXT("?loadgame=Restart"));
	EXPECT_EQ(DescribeDifferences(Saved, GetValuesOfBuildings(Loaded)), FString());

	// What would have stood still must not be lost either once the loaded world runs.
	Advance(LongerThanAnyPause);
	FSavedValues Steady, SteadyAfterLoad;
	for (const auto& [Path, Value] : GetValuesOfBuildings(Loaded))
	{
		const bool bIsRenamed = Path.Contains(TEXT("mHiddenConnections")); // The railroad makes new third rails.
		if (!bIsRenamed && Saved.FindRef(Path) == Later.FindRef(Path))
		{
			Steady.Add(Path, Saved.FindRef(Path));
			SteadyAfterLoad.Add(Path, Value);
		}
	}
	EXPECT_EQ(DescribeDifferences(Steady, SteadyAfterLoad), FString());
}

TEST_F(BuildingSweep, AWorkingFactoryIsDismantledBuildingByBuildingWithoutAWarning)
{
	FTestWorld& Server = Open(TEXT("?SampleFactory"));
	Advance(90.0);
	FTestWorld& Client = JoinAt(Server, FindActor<ASampleFactory>(Server)->GetActorLocation());
	Advance(1.0);
	ASSERT_FALSE(FindStandingBuildings(Client).IsEmpty());

	const FLogLines Log;
	FRandomStream Random(SeedOf(5));
	for (TArray<AKRBuildable*> Left = FindStandingBuildings(Server); !Left.IsEmpty(); Left = FindStandingBuildings(Server))
	{
		const TArray<AKRBuildable*> Free = Left.FilterByPredicate([](AKRBuildable* Each) { return IKRDismantleInterface::Execute_CanDismantle(Each); });
		if (Free.IsEmpty())
		{
			// Only tracks are left on which the trains stand.
			ASSERT_TRUE(TActorIterator<AKRVehicle>(Server));
			for (AKRVehicle* const Vehicle : TActorRange<AKRVehicle>(Server))
			{
				IKRDismantleInterface::Execute_Dismantle(Vehicle);
			}
			Advance(3.0);
			continue;
		}
		AKRBuildable* const Building = Free[Random.RandHelper(Free.Num())];
		SCOPED_TRACE(TCHAR_TO_UTF8(*Building->GetName()));
		IKRDismantleInterface::Execute_Dismantle(Building);
		Advance(0.2);
		ASSERT_TRUE(NetworksMatchConnections(Server));
	}
	Advance(3.0);
	EXPECT_TRUE(FindStandingBuildings(Client).IsEmpty());
	EXPECT_EQ(DescribeWarnings(Log), FString());
}
