/*
 * Checks the calls by which a player on a client controls portals, drone ports, trucks, docking
 * stations and trains. A test places things in the server's world, lets Ada use or drive them, and
 * sends the call through her remote call object. After some time for the network, it reads the
 * result from the server's own objects. Actors passed to a call must be the client's copies, so
 * these are looked up first. Refusals show as unchanged state, which is why many checks compare
 * with an earlier value.
 */
#include "Buildables/KRBuildableDockingStation.h"
#include "Buildables/KRBuildableDroneStation.h"
#include "Buildables/KRBuildablePortal.h"
#include "Buildables/KRBuildablePortalSatellite.h"
#include "Drones/KRDroneStationInfo.h"
#include "PlatformRow.h"
#include "Ports.h"
#include "TransportCalls.h"
#include "TruckPaths.h"
#include "WheeledVehicles/KRDockingStationInfo.h"
#include "WindowFixture.h"

#include <limits>

class TransportCalls : public FWindowFixture
{
public:
	static inline const FVector FarSite{ -30000, 30000, 0 };

	/** Returns this client's copy of an actor. */
	template<class T> T* Seen(const T* Actor)
	{
		// Gives a newly spawned or moved actor time to reach the client.
		Advance(1.0);
		for (TActorIterator<T> It(Ada.World); It; ++It)
		{
			// Server and client have separate objects for the same actor, so place and class
			// identify it. The class must be the same one even if T is a base, and two actors of
			// one class must be more than 10 cm apart.
			if (FVector::Dist(It->GetActorLocation(), Actor->GetActorLocation()) < 10.0 && It->GetClass() == Actor->GetClass())
			{
				return *It;
			}
		}
		ADD_FAILURE() << "The client does not know the actor.";
		return nullptr;
	}

	/** Makes a call while the player uses nothing, which must change nothing, and then again while he uses what is at the site. */
	void CallWithAndWithoutUse(const TFunction<void()>& Call, const TFunction<FString()>& Describe)
	{
		// Ends any use left from an earlier step, so that the first call is certain to come from a
		// player who uses nothing.
		Calls.Server_EndUse();
		const FString Before = Describe();
		Call();
		Advance(0.5);
		EXPECT_EQ(Describe(), Before) << "Nothing is in use.";
		// Ada goes on using the building when this function returns, and later calls in the tests
		// rely on that. The call has to set a new value, or the last check fails.
		Use(Ada);
		Call();
		Advance(0.5);
		EXPECT_NE(Describe(), Before);
	}

	UTransportCalls& Transport = *UKRRemoteCallObject::GetOfFirstPlayer<UTransportCalls>(Ada.World);
};

TEST_F(TransportCalls, APortalIsNamedLinkedWithAFarOneAndParted)
{
	auto* const Near = SpawnBuilding<AKRBuildablePortal>(Server, TEXT("Travel/Build_MistGate"), Site);
	auto* const Far = SpawnBuilding<AKRBuildablePortalSatellite>(Server, TEXT("Travel/Build_FarGate"), FarSite);
	auto* const Unpowered = SpawnBuilding<AKRBuildablePortalSatellite>(Server, TEXT("Travel/Build_FarGate"), FarSite + FVector(0, 2000, 0));
	auto* const Other = SpawnBuilding<AKRBuildablePortalSatellite>(Server, TEXT("Travel/Build_FarGate"), FarSite + FVector(0, 4000, 0));
	// Unpowered is left out, so it can serve below as a partner that must be refused. The list
	// names its element type because the pointers are of different types.
	for (AActor* const Gate : std::initializer_list<AActor*>{ Near, Far, Other })
	{
		GivePower(Gate);
	}
	CallWithAndWithoutUse([&] { Transport.Server_SetName(TEXT("Home")); }, [&] { return Near->GetPortalName().ToString(); });
	CallWithAndWithoutUse([&] { Transport.Server_LinkPortal(Seen(Far)); }, [&] { return GetNameSafe(Near->GetLinkedPortal()); });
	EXPECT_EQ(Far->GetLinkedPortal(), Near);

	// A request that the window would not offer keeps the link.
	for (AKRBuildablePortalBase* const Wrong :
		{ Seen<AKRBuildablePortalBase>(Near), Seen<AKRBuildablePortalBase>(Unpowered), GetMutableDefault<AKRBuildablePortalBase>(Far->GetClass()) })
	{
		// Tries the portal itself, one without power, and a default object, which stands in no
		// world.
		Transport.Server_LinkPortal(Wrong);
		Advance(0.2);
		EXPECT_EQ(Near->GetLinkedPortal(), Far);
	}
	// A new link parts the old one on both sides, so Far must end up without a partner.
	Transport.Server_LinkPortal(Seen(Other));
	Advance(0.2);
	EXPECT_EQ(Near->GetLinkedPortal(), Other);
	EXPECT_FALSE(Far->GetLinkedPortal());
	Transport.Server_LinkPortal(nullptr);
	// One character over the limit: the name is refused as a whole and not cut, so Home stays.
	Transport.Server_SetName(FString::ChrN(UTransportCalls::MaxNameLength + 1, TEXT('W')));
	Advance(0.2);
	EXPECT_FALSE(Near->GetLinkedPortal());
	EXPECT_EQ(Near->GetPortalName().ToString(), TEXT("Home"));
}

TEST_F(TransportCalls, ADronePortIsNamedAndPairedWithAFarOne)
{
	const auto* const Near = SpawnBuilding<AKRBuildableDroneStation>(Server, TEXT("Drones/Build_Dovecote"), Site);
	const auto* const Far = SpawnBuilding<AKRBuildableDroneStation>(Server, TEXT("Drones/Build_Dovecote"), FarSite);
	Advance(1.0);
	AKRDroneStationInfo* FarInfo = nullptr;
	// The info is an actor of its own, so the client's copy is found by the location of its
	// station, with 10 cm of tolerance.
	for (TActorIterator<AKRDroneStationInfo> It(Ada.World); It; ++It)
	{
		FarInfo = It->GetStationLocation().Equals(FarSite, 10.0) ? *It : FarInfo;
	}
	ASSERT_TRUE(FarInfo);
	CallWithAndWithoutUse([&] { Transport.Server_SetName(TEXT("Roost")); }, [&] { return IKRBuildingTagInterface::Execute_GetBuildingTag(Near->GetInfo()); });
	// Sends the other port's name in capitals, so a comparison that minds the case would let it
	// through.
	Transport.Server_SetName(IKRBuildingTagInterface::Execute_GetBuildingTag(FarInfo).ToUpper());
	Advance(0.5);
	EXPECT_EQ(IKRBuildingTagInterface::Execute_GetBuildingTag(Near->GetInfo()), TEXT("Roost")) << "The other port has this name.";
	CallWithAndWithoutUse([&] { Transport.Server_PairPort(FarInfo); }, [&] { return GetNameSafe(Near->GetInfo()->GetPairedStation()); });

	// The first argument is the client's copy of the very port that Ada uses.
	Transport.Server_PairPort(FindBuildingAt<AKRBuildableDroneStation>(Ada.World, Site)->GetInfo());
	Transport.Server_PairPort(GetMutableDefault<AKRDroneStationInfo>());
	Advance(0.5);
	EXPECT_EQ(Near->GetInfo()->GetPairedStation(), Far->GetInfo()) << "Neither the port itself nor a default object is a partner.";
	Transport.Server_PairPort(nullptr);
	Advance(0.5);
	EXPECT_FALSE(Near->GetInfo()->GetPairedStation());
}

TEST_F(TransportCalls, ATruckIsFilledByHandAndDocksWhereItsDriverWants)
{
	const FVector Lane = Site + FVector(2000, 0, 0);
	auto* const Station = SpawnBuilding<AKRBuildableDockingStation>(Server, TEXT("WheeledVehicles/Build_Wainhouse"), Lane);
	GivePower(Station);
	AKRWheeledVehicle* const Truck = SpawnTruck(Server, Lane);
	// Starts from an empty tank, so the count below holds only what Ada puts in.
	Truck->GetFuelInventory()->Empty();
	const FTestBuilder Ben = AddPlayer(TEXT("?Name=Ben"), FVector(2000, 350, 0));
	FWalkerFixture::Place(Ada.ServerCharacter, Lane + FVector(-100, 350, 0));
	FWalkerFixture::Place(Ada.Character, Lane + FVector(-100, 350, 0));
	// The lignite lands in slot 0 of her bag and the clay in slot 1; the moves below count on this
	// order.
	Ada.Give(TEXT("Generators/Desc_Lignite"), 10);
	Ada.Give(TEXT("Items/Desc_Clay"), 10);
	Advance(2.0);

	AKRWheeledVehicle* const SeenTruck = FindActor<AKRWheeledVehicle>(Ada.World);
	const auto OpenTrunk = [&](const FTestBuilder& Player)
	{
		Player.LookAt(Truck->GetActorLocation() + FVector(0, 0, 100));
		CallsOf(Player).Server_BeginUse(FindActor<AKRWheeledVehicle>(Player.World));
		Advance(0.5);
		return CallsOf(Player).GetUsedActor() != nullptr;
	};
	ASSERT_TRUE(OpenTrunk(Ada));
	EXPECT_FALSE(OpenTrunk(Ben)) << "A trunk serves one player at a time.";
	EXPECT_EQ(Truck->GetTrunkUser(), Ada.ServerCharacter);
	UKRInventoryComponent* const Bag = Ada.Character->GetInventory();
	// If the tank took the clay, slot 1 would be empty for the third move, and the 10 pieces would
	// be missing from the storage.
	Calls.Server_MoveStack(Bag, 1, SeenTruck->GetFuelInventory(), INDEX_NONE); // Clay does not burn.
	Calls.Server_MoveStack(Bag, 0, SeenTruck->GetFuelInventory(), INDEX_NONE);
	Calls.Server_MoveStack(Bag, 1, SeenTruck->GetStorageInventory(), INDEX_NONE);
	Advance(0.5);
	EXPECT_EQ(Truck->GetFuelInventory()->GetNumItems(nullptr), 10);
	EXPECT_EQ(Truck->GetStorageInventory()->GetNumItems(LoadContentClass(TEXT("Items/Desc_Clay"))), 10);
	// Ending the use frees the trunk, so Ben, who was refused before, can now open it.
	Calls.Server_EndUse();
	Advance(0.5);
	EXPECT_FALSE(Truck->GetTrunkUser());
	EXPECT_TRUE(OpenTrunk(Ben));
	CallsOf(Ben).Server_EndUse();
	Advance(0.5);

	Transport.Server_Dock();
	Advance(0.5);
	EXPECT_FALSE(Station->GetDockedActor()) << "Ada does not use the truck.";
	// Enters on the server directly. The same call that did nothing a moment ago now docks the
	// truck, so driving it is what made the difference.
	ASSERT_TRUE(Truck->DriverEnter(Ada.ServerCharacter));
	Advance(1.0);
	Transport.Server_Dock();
	Advance(0.5);
	EXPECT_EQ(Station->GetDockedActor(), Truck);
}

TEST_F(TransportCalls, AStationAndAQuayObeyTheirUser)
{
	auto* const Station = SpawnBuilding<AKRBuildableDockingStation>(Server, TEXT("WheeledVehicles/Build_Wainhouse"), Site + FVector(0, 500, 0));
	// Uses whatever Ada has in front of her and then checks its class, since the building changes
	// in the course of the test.
	const auto UseAnyOf = [&](UClass* Class)
	{
		Advance(1.0);
		Ada.LookAt(Site + FVector(0, 0, 80));
		Calls.Server_BeginUse(Ada.Character->GetBestUsableActor());
		Advance(0.5);
		EXPECT_TRUE(Calls.GetUsedActor() && Calls.GetUsedActor()->IsA(Class));
	};
	// Ada uses nothing yet, so the station must stay in load mode, in which it starts.
	Transport.Server_SetLoadMode(false);
	Advance(0.5);
	EXPECT_TRUE(Station->GetIsInLoadMode());
	UseAnyOf(AKRBuildableDockingStation::StaticClass());
	Transport.Server_SetLoadMode(false);
	Transport.Server_SetName(TEXT("Yard"));
	Advance(0.5);
	EXPECT_FALSE(Station->GetIsInLoadMode());
	EXPECT_EQ(IKRBuildingTagInterface::Execute_GetBuildingTag(Station->GetInfo()), TEXT("Yard"));

	// Makes room, so that the cargo platform placed next is what Ada finds in front of her.
	Station->Destroy();
	const FPlatformRow Row = PlaceRow(Server, Site + FVector(2800, -600, 0), FVector::ForwardVector, TEXT("SQ"));
	UseAnyOf(AKRBuildableTrainPlatformCargo::StaticClass());
	Transport.Server_SetLoadMode(false);
	const AKRTrain* const Train = PlaceTrain(Row.Station->GetRailroadTrack(), 800.f, TEXT("DH"));
	// Starts the docking on the server without driving the train in, as only the cancelling is
	// under test.
	ASSERT_TRUE(Row.Station->StartDocking(GetLocomotive(Train), 0.f));
	Advance(0.5);
	EXPECT_FALSE(Row.GetCargo()->GetIsInLoadMode());
	EXPECT_TRUE(Train->IsDocked());
	Transport.Server_CancelDocking();
	Advance(1.0);
	EXPECT_FALSE(Train->IsDocked());
}

TEST_F(TransportCalls, OnlyWhoDrivesATrainByHandDocksIt)
{
	const FPlatformRow Row = PlaceRow(Server, Site + FVector(8000, 3000, 0), FVector::ForwardVector, TEXT("SQGG"));
	AKRBuildableRailroadTrack* const Track = Row.Station->GetRailroadTrack();
	AKRTrain* const Train = PlaceTrain(Track, Track->GetLength() - 800.f, TEXT("DHd"));
	const FTestBuilder Ben = AddPlayer(TEXT("?Name=Ben"), FVector(0, 1000, 0));
	Advance(1.0);
	const auto TryToDock = [&](const char* Obstacle)
	{
		Advance(0.5);
		// The train must be ready to dock each time. Otherwise the refusal could come from its
		// position and would say nothing about the driver.
		EXPECT_EQ(Train->GetDockingState(), ETrainDockingState::TDS_ReadyToDock) << Obstacle;
		Transport.Server_Dock();
		Advance(0.5);
		EXPECT_FALSE(Train->IsDocked()) << Obstacle;
	};
	ASSERT_TRUE(GetLocomotive(Train, 2)->DriverEnter(Ada.ServerCharacter));
	// Ben enters the first locomotive after Ada entered another one, and from then on the controls
	// are his. She is in the train but does not drive it.
	ASSERT_TRUE(GetLocomotive(Train)->DriverEnter(Ben.ServerCharacter)); // He takes the controls over.
	TryToDock("Ada only rides along.");
	GetLocomotive(Train, 2)->DriverLeave();
	TryToDock("Ada stands beside the train.");
	GetLocomotive(Train)->DriverLeave();
	ASSERT_TRUE(GetLocomotive(Train)->DriverEnter(Ada.ServerCharacter));
	// Ada has the controls now, so the self-driving is the only thing left in the way.
	Train->SetSelfDrivingEnabled(true);
	TryToDock("The train drives itself.");
	Train->SetSelfDrivingEnabled(false);
	Transport.Server_Dock();
	Advance(0.5);
	EXPECT_TRUE(Train->IsDocked());
}

TEST_F(TransportCalls, ADriverEditsTheTimeTableOfHisTrainOnly)
{
	const FPlatformRow Row = PlaceRow(Server, Site + FVector(0, 3000, 0), FVector(1, 0, 0), TEXT("SQ"));
	AKRBuildableRailroadTrack* const Track = LayTrack(Server, Site + FVector(0, 6000, 0), Site + FVector(9000, 6000, 0));
	AKRTrain* const Train = PlaceTrain(Track, 6000.f, TEXT("DH"));
	Advance(1.0);
	const auto GetSeenStation = [&] { return FindActor<AKRTrainStationIdentifier>(Ada.World); };
	FTimeTableStop Stop;
	Stop.Station = GetSeenStation();
	// Ada does not drive the train yet, so the call must not even create a time table.
	Transport.Server_AddStop(0, Stop);
	Advance(0.5);
	EXPECT_FALSE(Train->HasTimeTable());

	ASSERT_TRUE(GetLocomotive(Train)->DriverEnter(Ada.ServerCharacter));
	Advance(1.0);
	// Each index equals the number of stops so far, so each call appends.
	for (int32 Count = 0; Count < 3; ++Count)
	{
		Transport.Server_AddStop(Count, Stop);
	}
	FTrainDockingRuleSet Rules;
	Rules.DockForDuration = 7.f;
	Rules.LoadFilterDescriptors = { LoadContentClass(TEXT("Items/Desc_Clay")) };
	Transport.Server_SetStopRules(1, Rules);
	Transport.Server_RemoveStop(2);
	Transport.Server_SetCurrentStop(1);
	Transport.Server_SetName(TEXT("Milk Train"));
	Transport.Server_SetSelfDriving(true);
	// The calls above are sent without waits between them, so the result also depends on the
	// server carrying them out in order.
	Advance(0.5);

	const auto Describe = [&]
	{
		TArray<FTimeTableStop> Stops;
		Train->GetTimeTable()->GetStops(Stops);
		FString Text = FString::Printf(TEXT("%s at %d:"), *Train->GetTrainName().ToString(), Train->GetTimeTable()->GetCurrentStop());
		for (const FTimeTableStop& Each : Stops)
		{
			Text += FString::Printf(TEXT(" %g s, %d items;"), Each.DockingRuleSet.DockForDuration, Each.DockingRuleSet.LoadFilterDescriptors.Num());
		}
		return Text;
	};
	// Of three stops the last was removed, leaving two. The first keeps the default duration of 15
	// s, the second has the rules sent for index 1, and that one is current.
	const FString Expected = TEXT("Milk Train at 1: 15 s, 0 items; 7 s, 1 items;");
	EXPECT_EQ(Describe(), Expected);
	EXPECT_TRUE(Train->IsSelfDrivingEnabled());

	// Inserting before the current stop moves its index from 1 to 2, so the train still heads for
	// the stop of 7 s. Removing the new one moves it back to 1.
	Transport.Server_AddStop(0, Stop);
	Advance(0.5);
	EXPECT_EQ(Describe(), TEXT("Milk Train at 2: 15 s, 0 items; 15 s, 0 items; 7 s, 1 items;"));
	Transport.Server_RemoveStop(0);
	Advance(0.5);
	EXPECT_EQ(Describe(), Expected);

	// Two stops remain, so 2 is the first index past the end, and the others test the limits of
	// the type.
	for (const int32 Index : { -1, 2, MIN_int32, MAX_int32 })
	{
		Transport.Server_RemoveStop(Index);
		Transport.Server_SetStopRules(Index, Rules);
		Transport.Server_SetCurrentStop(Index);
	}
	// NaN is neither less nor greater than any number, so a test that only looks for values
	// outside the limits would let it pass.
	for (const float Duration : { -1.f, 1e9f, std::numeric_limits<float>::quiet_NaN() })
	{
		Rules.DockForDuration = Duration;
		Transport.Server_SetStopRules(0, Rules);
		Transport.Server_AddStop(0, { .Station = Stop.Station, .DockingRuleSet = Rules });
	}
	Rules = {};
	// One entry over the limit refuses the rules as a whole.
	Rules.UnloadFilterDescriptors.SetNum(UTransportCalls::MaxItemsInFilter + 1);
	Transport.Server_SetStopRules(0, Rules);
	Transport.Server_AddStop(0, FTimeTableStop());
	Transport.Server_AddStop(0, { .Station = GetMutableDefault<AKRTrainStationIdentifier>() });
	Transport.Server_AddStop(-1, Stop);
	// Index 2 would still append to the two stops, so 3 is the first that is out of range.
	Transport.Server_AddStop(3, Stop);
	Advance(0.5);
	// One comparison stands for all the refused calls above, since any that took effect would
	// change the name, the current stop or the list.
	EXPECT_EQ(Describe(), Expected);
}
