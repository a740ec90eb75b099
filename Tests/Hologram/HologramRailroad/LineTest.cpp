#include "Builders.h"
#include "FindActor.h"
#include "Hologram/KRRailroadVehicleRerailHologram.h"
#include "PlatformRow.h"
#include "Progression/KRSchematicManager.h"
#include "RemoteBuilders.h"
#include "Rendering/KROutlineComponent.h"

namespace
{
	class RailroadBuilder : public FBuildingFixture
	{
	public:
		/** Stands the player south of a point of the line, and lets him look at it. Distances are from the site. */
		void LookAt(double East, double North = 0.0, double Up = 0.0)
		{
			const FVector Feet = Site + FVector(East, North - 1300, 0);
			for (AKRCharacterPlayer* const Body : { Ada.Character, Ada.ServerCharacter })
			{
				FWalkerFixture::Place(Body, Feet);
			}
			Ada.LookAt(Site + FVector(East, North, Up));
		}

		/** Clicks on points of the line. At the first one she scrolls, too. */
		void Build(const TCHAR* Recipe, std::initializer_list<FVector> Points, int32 NumScrolls = 0)
		{
			for (const TCHAR* Item : { TEXT("Items/Desc_TinPlate"), TEXT("Items/Desc_Clay"), TEXT("Items/Desc_TorchReed") })
			{
				Ada.Give(Item, 100 - Ada.Count(Item));
			}
			if (!Ada.Hologram() || Ada.Hologram()->GetRecipe() != LoadContentClass(Recipe))
			{
				Ada.Choose(Recipe); // The same key once more would put the gun away.
			}
			Ada.Hologram()->SetScrollRotateValue(0);
			for (const FVector& Point : Points)
			{
				LookAt(Point.X, Point.Y, Point.Z);
				for (; NumScrolls > 0; --NumScrolls)
				{
					Ada.Hologram()->Scroll(1);
					Advance(0.1);
				}
				EXPECT_TRUE(Ada.Hologram()->CanConstruct()) << TCHAR_TO_UTF8(Recipe) << ": " << TCHAR_TO_UTF8(*ReasonsOf(Ada.Hologram()));
				Ada.Click();
			}
			Advance(1);
		}

		/** Waits until a train has docked at both stations. */
		bool ServesBothStations(UWorld* World)
		{
			TSet<const AKRBuildableRailroadStation*> Served;
			return AdvanceUntil(
				[&]
				{
					for (const AKRBuildableRailroadStation* const Station : FindStanding<AKRBuildableRailroadStation>(World))
					{
						if (!Station->CanDock(nullptr))
						{
							Served.Add(Station);
						}
					}
					return Served.Num() == 2;
				},
				400);
		}

		static TArray<AKRRailroadVehicleRerailHologram*> FindMarkers(UWorld* World)
		{
			TArray<AKRRailroadVehicleRerailHologram*> Markers;
			for (TActorIterator<AKRRailroadVehicleRerailHologram> It(World); It; ++It)
			{
				Markers.Add(*It);
			}
			return Markers;
		}

		/** Moves all railroad vehicles of a world away from their track, as a long slide would. */
		static void ThrowVehicles(UWorld* World)
		{
			for (TActorIterator<AKRRailroadVehicle> It(World); It; ++It)
			{
				It->SetActorLocation(It->GetActorLocation() + FVector(0, 7000, 0));
			}
		}

		FTestWorld& Server = Open();
		FTestBuilder Ada{ *this, Server, OpenClient(Server, TEXT("?Name=Ada")), Site };
	};
}

TEST_F(RailroadBuilder, BuildsALineWithHerOwnKeysOnWhichATrainServesItsTimeTable)
{
	SetConsoleVariable(TEXT("KRBuildGunBuild.DebugServerHologramCorrection"), TEXT("1"));
	AKRSchematicManager::Get(Server.Get())->GiveAccessToSchematic(LoadContentClass(TEXT("Railroad/Milestone_Railroad")), nullptr, false, true);
	Advance(1);

	// Two stations look away from each other, and a quay stands behind each. One quay is turned around.
	Build(TEXT("Railroad/Recipe_Halt"), { { 20000, 0, 0 } });
	Build(TEXT("Railroad/Recipe_Quay"), { { 19400, 400, 600 } });
	Build(TEXT("Railroad/Recipe_Halt"), { { 0, 0, 0 } }, 18);
	Build(TEXT("Railroad/Recipe_Quay"), { { 600, -800, 600 } }, 1);

	// The line between them has a switch to a siding, and signals for both directions in the middle of a track.
	Build(TEXT("Railroad/Recipe_Track"), { { 2300, 0, 0 }, { 9000, 0, 0 } });
	Build(TEXT("Railroad/Recipe_Track"), { { 9100, 0, 0 }, { 17700, 0, 0 } });
	Build(TEXT("Railroad/Recipe_Track"), { { 9050, 0, 0 }, { 14000, 2500, 0 } });
	Build(TEXT("Railroad/Recipe_GuardLamp"), { { 13000, -280, 30 } });
	Build(TEXT("Railroad/Recipe_GuardLamp"), { { 13900, -280, 30 } });
	EXPECT_EQ(FindStanding<AKRBuildableRailroadSwitchControl>(Server).Num(), 1);
	EXPECT_EQ(FindStanding<AKRBuildableRailroadTrack>(Server).Num(), 4 + 4);
	ASSERT_EQ(FindStanding<AKRBuildableRailroadSignal>(Server).Num(), 2);
	EXPECT_TRUE(FindStanding<AKRBuildableRailroadSignal>(Server)[0]->IsBiDirectional());

	Build(TEXT("Railroad/Recipe_Drover"), { { 7000, -280, 30 } });
	Build(TEXT("Railroad/Recipe_Hopper"), { { 6500, -280, 30 } });
	Build(TEXT("Railroad/Recipe_Drover"), { { 5100, -280, 30 } }, 1);
	AKRTrain* Train = FindActor<AKRTrain>(Server);
	ASSERT_TRUE(Train);
	ASSERT_EQ(DrawTrain(Train), TEXT("DHd"));

	Schedule(Train, FindStanding<AKRBuildableRailroadStation>(Server));
	PowerTracks(Train->GetFirstVehicle()->GetTrackPosition().GetTrack());
	EXPECT_TRUE(ServesBothStations(Server));

	FTestWorld& Loaded = Restart(Server);
	Tick();
	Train = FindActor<AKRTrain>(Loaded);
	ASSERT_TRUE(Train);
	PowerTracks(Train->GetFirstVehicle()->GetTrackPosition().GetTrack());
	EXPECT_TRUE(ServesBothStations(Loaded));
}

TEST_F(RailroadBuilder, PutsAWreckBackThroughTheMarkerOnItsTrack)
{
	const AKRTrain* const Train = PlaceTrain(LayTrack(Server, Site, Site + FVector(9000, 0, 0)), 6000.f, TEXT("DH"));
	LookAt(6000);
	Advance(1);
	const_cast<AKRTrain*>(Train)->NetMulticast_OnDerail(0.f);
	Advance(2);
	EXPECT_EQ(FindMarkers(Server).Num(), 0) << "The wreck lies beside the track, where everybody finds it.";
	ThrowVehicles(Server);
	ThrowVehicles(Ada.World);
	Advance(2);
	EXPECT_EQ(FindMarkers(Server).Num(), 2);
	ASSERT_EQ(FindMarkers(Ada.World).Num(), 2);

	AKRRailroadVehicleRerailHologram* const Marker = FindMarkers(Ada.World)[0];
	EXPECT_TRUE(IsNear(Marker->GetActorLocation(), Site + FVector(6000, 0, 0)));
	LookAt(6000, -2000, 200);
	EXPECT_EQ(Ada.Character->GetOutline()->GetOutlineStateColorForActor(Marker), EOutlineColor::OC_NONE);
	LookAt(6000, 900, 200);
	EXPECT_EQ(Ada.Character->GetOutline()->GetOutlineStateColorForActor(Marker), EOutlineColor::OC_USABLE);
	Ada.Keys.Tap(EKeys::E);
	Advance(3);
	EXPECT_EQ(Train->GetTrainStatus(), ETrainStatus::TS_Parked);
	EXPECT_TRUE(IsNear(Train->GetFirstVehicle()->GetActorLocation(), Site + FVector(6000, 0, 0)));
	EXPECT_EQ(FindMarkers(Server).Num(), 0);
	EXPECT_EQ(FindMarkers(Ada.World).Num(), 0);

	// A marker of a save knows no vehicle, and makes room for a new one.
	const_cast<AKRTrain*>(Train)->NetMulticast_OnDerail(0.f);
	ThrowVehicles(Server);
	Advance(2);
	EXPECT_EQ(FindMarkers(Server).Num(), 2);
	FTestWorld& Loaded = Restart(Server);
	Advance(2);
	const TArray<AKRRailroadVehicleRerailHologram*> Markers = FindMarkers(Loaded);
	EXPECT_EQ(Markers.Num(), 2);
	for (AKRRailroadVehicleRerailHologram* const Each : Markers)
	{
		EXPECT_TRUE(IKRUseableInterface::Execute_IsUseable(Each));
	}
}
