/*
 * Runs a server world and a client world side by side and follows one train through its stop at a
 * freight platform. The fixture builds the platform row, puts the train at it and lets a player
 * join; the tests then dock the train, let time pass and compare what both worlds show. Most
 * checks rest on the timing of the stop: the container is still in its old place after 9 seconds,
 * has changed places by 11.5 and the train is free again by 21.5. Changes are made on the server,
 * except where a test drives by key or remote call or shifts the client's own copy.
 */
#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "Builders.h"
#include "Character/KRHealthComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "FreightFixture.h"
#include "Net/NetSocket.h"
#include "Railroad/KRTrainSoundComponent.h"
#include "TransportCalls.h"

namespace
{
	/** Shows a player what happens at a station. */
	class FreightVisit : public FFreightFixture
	{
	public:
		FreightVisit()
		{
			// The order matters: the client joins a world that already holds the platforms and the
			// train, and Ada needs both worlds and the platform's location. The last second gives
			// the client time to receive the actors that the tests look up in it.
			World = &OpenWorld(FWalkerFixture::CourseMap);
			Row = PlacePoweredRow(TEXT("SQ"), -10000.0);
			Train = PlaceAt(Row, TEXT("DH"));
			Client = &OpenClient(*World, TEXT("?Name=Ada"));
			Ada.emplace(*this, *World, *Client, Row.Platforms[0]->GetActorLocation() + FVector(0, 3000, 0));
			Advance(1.0);
		}
		// The network conditions belong to no fixture object, so a delay set by one test would
		// last into the next. Resetting them here also covers a test that an ASSERT ends early.
		virtual ~FreightVisit() override { NetSockets::SetLocalConditions({}); }

		/** Tells where containers are visible, P for the platform and W for the wagon. */
		static FString FindContainers(AKRBuildableTrainPlatform* Platform)
		{
			// The letters are added in a fixed order, so a container shown in both places gives
			// "PW" and none gives an empty string. Either would fail a comparison with a single
			// letter.
			FString Places;
			if (FindComponent<UStaticMeshComponent>(Platform, TEXT("SM_Freight_Cargo"))->IsVisible())
			{
				Places += TEXT("P");
			}
			// The wagon is looked up in the platform's own world, which lets the same function
			// serve server and client. It takes whichever wagon it finds, so the world must hold
			// just one. The wagon's mesh is tested for registration, the platform's for
			// visibility.
			if (FindComponent<UStaticMeshComponent>(FindActor<AKRFreightWagon>(Platform->GetWorld()), TEXT("CargoMesh"))->IsRegistered())
			{
				Places += TEXT("W");
			}
			return Places;
		}

		FPlatformRow Row;
		AKRTrain* Train = nullptr;
		FTestWorld* Client = nullptr;
		// Optional because she can only be made once the constructor body has opened both worlds.
		std::optional<FTestBuilder> Ada;
	};
}

TEST_F(FreightVisit, AClientSeesTheContainersTheRateAndTheWeight)
{
	const FPlatformRow Seen = Row.FindIn(*Client);
	const AKRFreightWagon* const SeenWagon = FindActor<AKRFreightWagon>(*Client);
	IKRUseableInterface::Execute_RegisterInteractingPlayer(Row.GetCargo(), Ada->ServerCharacter);
	// The second visit depends on the first: it unloads what the first has put on the wagon, so
	// the two rows can't change places.
	const struct
	{
		bool bLoads;
		/** Where the containers are before, during and after the swap. */
		const TCHAR *Before, *After, *End;
	} Visits[] = { { true, TEXT("P"), TEXT("W"), TEXT("W") }, { false, TEXT("W"), TEXT("P"), TEXT("") } };
	Row.GetCargo()->GetInventory()->AddStack(FInventoryStack(1200, Ore()));
	for (const auto& Visit : Visits)
	{
		SCOPED_TRACE(Visit.bLoads ? "loading" : "unloading");
		Row.GetCargo()->SetIsInLoadMode(Visit.bLoads);
		ASSERT_TRUE(Dock(Row, Train));
		// The waits add up to 9, 11.5 and 21.5 seconds after docking. Both worlds are checked at
		// each moment, so a client that shows the swap late fails as well.
		for (const auto& [Seconds, Containers] : { TPair<double, const TCHAR*>(9.0, Visit.Before), { 2.5, Visit.After }, { 10.0, Visit.End } })
		{
			Advance(Seconds);
			EXPECT_EQ(FindContainers(Row.Platforms[0]), Containers);
			EXPECT_EQ(FindContainers(Seen.Platforms[0]), Containers);
		}
		EXPECT_FALSE(Train->IsDocked());
		// Without this check, two rates of zero would pass the comparison below.
		EXPECT_GT(Seen.GetCargo()->GetCurrentItemTransferRate(), 0.f);
		EXPECT_EQ(Seen.GetCargo()->GetCurrentItemTransferRate(), Row.GetCargo()->GetCurrentItemTransferRate());
		// 1200 ore weigh 24000: 8000 as soon as there is a load, plus 1200 / 2400 of 32000. The
		// payload is read on the client, and the mass of the whole train, 100000 when empty, on
		// the server.
		EXPECT_EQ(SeenWagon->GetRailroadVehicleMovementComponent()->GetPayloadMass(), Visit.bLoads ? 24000.f : 0.f);
		EXPECT_EQ(Train->GetConsist().Mass, Visit.bLoads ? 124000.f : 100000.f);
	}
}

TEST_F(FreightVisit, AClientWhoseTrainHasMissedTheStopSeesItWhereItHasDocked)
{
	ASSERT_TRUE(Dock(Row, Train));
	Advance(0.5);
	AKRTrain* const Seen = FindActor<AKRTrain>(*Client);
	// The client must have learned of the docking before its train is shifted; otherwise the test
	// would not cover a train that is already docked in the wrong place.
	ASSERT_TRUE(Seen->IsDocked());
	for (AKRRailroadVehicle* const Vehicle : Seen->GetConsist().Vehicles)
	{
		FRailroadTrackPosition Position = Vehicle->GetTrackPosition();
		// Moves the client's vehicles 1.5 m along the track, far beyond the 5 cm allowed below.
		// The server's train is left alone.
		Position.Offset -= 150.f;
		Vehicle->SetTrackPosition(Position);
	}
	Advance(5.0);
	// The comparison needs a server train that still stands at the platform. 5.5 seconds are well
	// within the stop.
	ASSERT_TRUE(Train->IsDocked());
	for (int32 Index = 0; Index < 2; ++Index)
	{
		EXPECT_LT(FVector::Dist(GetVehicle(Seen, Index)->GetActorLocation(), GetVehicle(Train, Index)->GetActorLocation()), 5.0);
	}
}

TEST_F(FreightVisit, ADriverDocksLoadsUnloadsAndLeaves)
{
	constexpr int32 NumOre = 300;
	constexpr double BrakingDistance = 270.0;
	// Delays the traffic between the worlds, so that keys and calls reach the server late, as they
	// would for a distant player.
	NetSockets::SetLocalConditions({ .Delay = 0.1 });
	UTransportCalls& Calls = *UKRRemoteCallObject::GetOfFirstPlayer<UTransportCalls>(*Client);
	const AKRLocomotive* const Engine = GetLocomotive(Train);
	const double Stop = Engine->GetActorLocation().X;
	LayTrack(*World, FVector(20000, -10000, 0), FVector(27000, -10000, 0));
	// Drives to a place given relative to the stop: hold the key until the train moves faster than
	// 2 m/s, coast until 270 cm are left, then brake to a standstill. For -1000, the brake goes on
	// at about -730. The target must be more than 270 away at the start, or the coasting would end
	// at once.
	const auto Run = [&](const FKey& Key, double Distance)
	{
		Ada->Keys.Press(Key);
		EXPECT_TRUE(AdvanceUntil([&] { return FMath::Abs(GetVelocity(Train)) > 200.f; }, 5.0));
		Ada->Keys.Release(Key);
		EXPECT_TRUE(AdvanceUntil([&] { return FMath::Abs(Engine->GetActorLocation().X - Stop - Distance) < BrakingDistance; }, 20.0));
		Ada->Keys.Press(EKeys::SpaceBar);
		EXPECT_TRUE(AdvanceUntil([&] { return GetVelocity(Train) == 0.f; }, 5.0));
		Ada->Keys.Release(EKeys::SpaceBar);
		// Longer than the network delay, so the released brake has reached the server before the
		// next command.
		Advance(0.5);
	};
	Row.GetCargo()->GetInventory()->AddStack(FInventoryStack(NumOre, Ore()));
	ASSERT_TRUE(GetLocomotive(Train)->DriverEnter(Ada->ServerCharacter));
	Advance(1.0);
	// Loading comes first because the unloading needs the ore that it leaves on the wagon.
	for (const bool bLoads : { true, false })
	{
		SCOPED_TRACE(bLoads ? "loading" : "unloading");
		Row.GetCargo()->SetIsInLoadMode(bLoads);
		Run(EKeys::S, -1000.0);
		// Sent from 10 m short of the stop, where the server has to turn it down.
		Calls.Server_Dock();
		Advance(0.5);
		EXPECT_FALSE(Train->IsDocked()) << "The train stands too far away.";
		Run(EKeys::W, 0.0);
		Calls.Server_Dock();
		Ada->Keys.Press(EKeys::W); // She is in a hurry.
		Advance(0.5);
		EXPECT_TRUE(Train->IsDocked());
		Ada->Keys.Release(EKeys::W);
		ASSERT_TRUE(AdvanceUntil([&] { return !Train->IsDocked(); }, 30.0));
		EXPECT_EQ(GetCargo(Train)->GetNumItems(Ore()), bLoads ? NumOre : 0);
		Advance(3.0);
		// The W pressed during the stop must not live on as throttle once the train is free.
		EXPECT_EQ(GetVelocity(Train), 0.f) << "Nobody holds a key.";
	}
	Run(EKeys::S, -1000.0);
}

TEST_F(FreightVisit, ACancelledUnloadingPutsTheContainerBackOnTheWagon)
{
	GetCargo(Train)->AddStack(FInventoryStack(100, Ore()));
	Row.GetCargo()->SetIsInLoadMode(false);
	ASSERT_TRUE(Dock(Row, Train));
	const FPlatformRow Seen = Row.FindIn(*Client);
	// Later than the swap and earlier than the end of the stop, so the cancelling has a container
	// to bring back.
	Advance(12.0);
	EXPECT_EQ(FindContainers(Seen.Platforms[0]), TEXT("P"));
	Train->CancelDockingSequence();
	Advance(10.0);
	ASSERT_FALSE(Train->IsDocked());
	EXPECT_EQ(FindContainers(Row.Platforms[0]), TEXT("W"));
	EXPECT_EQ(FindContainers(Seen.Platforms[0]), TEXT("W"));
}

TEST_F(FreightVisit, APlayerOnTheWagonIsThrownAsideWhenTheContainerComesDown)
{
	Row.GetCargo()->GetInventory()->AddStack(FInventoryStack(100, Ore()));
	ASSERT_TRUE(Dock(Row, Train));
	Advance(8.0);
	const FVector Roof = GetWagon(Train)->GetActorLocation() + FVector(0, 0, 420);
	// The server's character and the client's own one are put in the same spot, so that neither
	// has to be corrected towards the other.
	FWalkerFixture::Place(Ada->ServerCharacter, Roof);
	FWalkerFixture::Place(Ada->Character, Roof);
	Advance(1.0);
	// Nine seconds after docking the container has not come down yet, so she still stands there
	// unhurt. This shows that the throw and the damage found two seconds later come from the
	// container. Height is left out of the distance.
	EXPECT_LT(FVector::Dist2D(Ada->ServerCharacter->GetActorLocation(), Roof), 100.0);
	EXPECT_EQ(Ada->ServerCharacter->GetHealthComponent()->GetCurrentHealth(), 100.f);
	Advance(2.0);
	EXPECT_GT(FVector::Dist2D(Ada->ServerCharacter->GetActorLocation(), Roof), 300.0);
	EXPECT_EQ(Ada->ServerCharacter->GetHealthComponent()->GetCurrentHealth(), 0.f);
}

TEST_F(FreightVisit, AClientHearsWhatTheTrainDoes)
{
	// Looks the component up anew at each call, since it is only expected once the train has
	// gained significance.
	const auto FindSounds = [&] { return FindActor<AKRTrain>(*Client)->FindComponentByClass<UKRTrainSoundComponent>(); };
	Advance(0.5);
	IKRSignificanceInterface::Execute_GainedSignificance(FindActor<AKRTrain>(*Client)); // The viewport of a real client sees to that.
	Advance(0.1);
	ASSERT_TRUE(FindSounds() && FindSounds()->IsRegistered());
	const auto Describe = [](const UAkComponent* Emitter)
	{
		FString Names;
		for (const UAkAudioEvent* const Event : Emitter->GetActiveEvents())
		{
			Names += Event->GetName() + TEXT(" ");
		}
		return Names;
	};
	const UAkComponent* const Wheels = FindSounds()->mWheelsetsAkComponent;
	const UAkComponent* const Engines = FindSounds()->mEnginesAkComponent;
	EXPECT_FALSE(Describe(Wheels).Contains(TEXT("Sound_Roll")));
	// The train has two vehicles: four wheelset positions, one engine and two centres.
	EXPECT_EQ(Wheels->GetMultiplePositions().Num(), 4);
	EXPECT_EQ(Engines->GetMultiplePositions().Num(), 1);
	EXPECT_EQ(FindSounds()->mAllVehicleCentersAkComponent->GetMultiplePositions().Num(), 2);

	ASSERT_TRUE(GetLocomotive(Train)->DriverEnter(Ada->ServerCharacter));
	Advance(1.0);
	Ada->Keys.Press(EKeys::S);
	Advance(6.0);
	EXPECT_TRUE(Describe(Wheels).Contains(TEXT("Sound_Roll")));
	EXPECT_TRUE(Describe(Engines).Contains(TEXT("Sound_Hum")));
	// Turns cm/s into km/h: 1000 cm/s are 10 m/s or 36 km/h.
	const float Kmh = FMath::Abs(GetVelocity(Train)) * 0.036f;
	EXPECT_GT(Kmh, 5.f);
	// The speed comes from the server and the parameter from the client, which trails behind while
	// the train gains speed, hence the margin of a fifth. The check above keeps that margin from
	// shrinking to nothing.
	EXPECT_NEAR(Wheels->GetParameters().FindRef(TEXT("RTPC_V_Train_Speed")), Kmh, 0.2f * Kmh);
	Ada->Keys.Release(EKeys::S);
	Ada->Keys.Press(EKeys::SpaceBar);
	Advance(10.0);
	EXPECT_FALSE(Describe(Wheels).Contains(TEXT("Sound_Roll")));
}
