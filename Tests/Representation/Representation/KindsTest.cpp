/*
 * Tests what the different kinds of representation show: warnings, texts, scales, materials, and
 * whether they appear on the compass or the map. Many tests create a representation with
 * MakeRepresentation, set fields of the actor behind it with SetValue, refresh it, and read the
 * outcome from its getters or from a material filled by Paint. The refresh has to come between the
 * change and the check. Scanned nodes and map markers go through the world's manager instead, and
 * the radar tower is followed over a connection to a client.
 */
#include "Character/KRCharacterPlayer.h"
#include "Engine/Texture2D.h"
#include "GameFramework/PlayerController.h"
#include "Map/KRHighlightedMarker.h"
#include "Materials/MaterialInstanceDynamic.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRTrain.h"
#include "Representation/KRCompassMaterialSettings.h"
#include "Representation/KRMapMarkerRepresentation.h"
#include "Representation/KRPingActorRepresentation.h"
#include "Representation/KRRadarTowerRepresentation.h"
#include "Representation/KRResourceNodeRepresentation.h"
#include "Representation/KRTrainRepresentation.h"
#include "Representation/KRVehicleDockingStationRepresentation.h"
#include "Representation/KRWheeledVehicleRepresentation.h"
#include "RepresentationFixture.h"
#include "Resources/KRResourceNodeFrackingCore.h"
#include "Resources/KRResourceNodeFrackingSatellite.h"
#include "SetValue.h"
#include "WheeledVehicles/KRDockingStationInfo.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"

namespace
{
	// ExpectWarning compares colours for equality, so these components have to match the warning
	// colour exactly.
	const FLinearColor Orange(1.f, 0.5f, 0.f);

	class FKindsTest : public FRepresentationFixture
	{
	protected:
		// Creates a representation under the manager of the actor's own world, which matters for
		// actors of a client. Without an actor it falls back to World. It is not added to the
		// manager here, so a test has to refresh it by hand.
		template<class T> T* MakeRepresentation(AActor* Actor = nullptr)
		{
			T* Representation = NewObject<T>(ManagerOf(Actor ? Actor->GetWorld() : World.Get()));
			Representation->SetupActorRepresentation(Actor, true);
			return Representation;
		}

		/** Returns a compass material with the parameters that the representation sets. */
		static UMaterialInstanceDynamic* Paint(const UKRActorRepresentation* Representation)
		{
			// A new material for each call, so no parameter set by an earlier state can be
			// mistaken for a current one.
			UMaterialInstanceDynamic* Material = NewObject<UMaterialInstanceDynamic>();
			Representation->UpdateRepresentationCompassMaterial(Material, nullptr);
			return Material;
		}

		/** Refreshes the representation, and checks that its compass entry warns in the colour, or does not warn if there is none. */
		static void ExpectWarning(UKRWarningIndicatorRepresentation* Representation, const TCHAR* ColorParameter, TOptional<FLinearColor> Color)
		{
			Representation->UpdateActorRepresentation();
			const UMaterialInstanceDynamic* Material = Paint(Representation);
			// Stays null if the material has no icon, which GetNameSafe turns into "None".
			UTexture* Icon = nullptr;
			Material->GetTextureParameterValue(TEXT("Icon"), Icon);
			EXPECT_EQ(Representation->IsWarningIndicatorVisible(), Color.IsSet());
			EXPECT_EQ(Material->K2_GetScalarParameterValue(TEXT("IsBlinking")), Color.IsSet() ? 1.f : 0.f);
			EXPECT_EQ(Material->K2_GetVectorParameterValue(ColorParameter), Color.Get(FLinearColor::White));
			EXPECT_EQ(GetNameSafe(Icon), Color.IsSet() ? TEXT("Icon_Warning") : TEXT("None"));
		}

		FTestWorld& World = Open();
	};
}

TEST_F(FKindsTest, TrainWarnsWhenDerailedOrStuck)
{
	using enum ETrainStatus;
	using enum ESelfDrivingLocomotiveError;
	// An error counts only while the train drives itself: the same missing path warns in orange
	// there, but not when parked or driven by hand. Derailment outranks the error, so the last
	// case is red and not blue. Quiet cases follow warning ones, which shows that a refresh also
	// takes a warning back.
	const struct
	{
		ETrainStatus Status;
		ESelfDrivingLocomotiveError Error;
		TOptional<FLinearColor> Color;
	} Cases[] = {
		{ TS_SelfDriving, SDLE_NoPath, Orange },
		{ TS_Parked, SDLE_NoPath, {} },
		{ TS_SelfDriving, SDLE_LongWaitAtSignal, FLinearColor::Blue },
		{ TS_ManualDriving, SDLE_NoPath, {} },
		{ TS_SelfDriving, SDLE_NoError, {} },
		{ TS_Derailed, SDLE_LongWaitAtSignal, FLinearColor::Red },
	};
	AKRTrain* Train = World->SpawnActor<AKRTrain>();
	auto* Representation = MakeRepresentation<UKRTrainRepresentation>(Train);
	for (const auto& Case : Cases)
	{
		// The index of the case, as a difference of addresses. It works only because the loop
		// binds a reference; a copy would lie outside the array.
		SCOPED_TRACE(&Case - Cases);
		SetValue(Train, TEXT("mTrainStatus"), Case.Status);
		SetValue(Train, TEXT("mSelfDrivingError"), Case.Error);
		ExpectWarning(Representation, TEXT("ColorSecondary"), Case.Color);
	}

	// The train is still derailed from the last case.
	EXPECT_TRUE(MakeRepresentation<UKRTrainRepresentation>(Train)->IsWarningIndicatorVisible()) << "a new representation warns before its first refresh";
	// With no colour listed for any status, the warning remains and falls back to yellow.
	ChangeDefaults<UKRCompassMaterialSettings>()->mTrainStatusWarningColors.Empty();
	ExpectWarning(Representation, TEXT("ColorSecondary"), FLinearColor::Yellow);
}

TEST_F(FKindsTest, VehiclesAndStationsWarnUnlessOperationalAndOtherActorsNever)
{
	AActor* Vehicle = World->SpawnActor<AKRWheeledVehicleInfo>();
	auto* VehicleRepresentation = MakeRepresentation<UKRWheeledVehicleRepresentation>(Vehicle);
	// A newly spawned vehicle is operational, so the first check expects silence.
	ExpectWarning(VehicleRepresentation, TEXT("ColorSecondary"), {});
	SetValue(Vehicle, TEXT("mStatus"), EVehicleStatus::VS_OutOfFuel);
	ExpectWarning(VehicleRepresentation, TEXT("ColorSecondary"), Orange);
	SetValue(Vehicle, TEXT("mStatus"), EVehicleStatus::VS_Deadlocked);
	ExpectWarning(VehicleRepresentation, TEXT("ColorSecondary"), FLinearColor::Red);

	AActor* Station = World->SpawnActor<AKRDockingStationInfo>();
	auto* StationRepresentation = MakeRepresentation<UKRVehicleDockingStationRepresentation>(Station);
	ExpectWarning(StationRepresentation, TEXT("ColorPrimary"), {});
	SetValue(Station, TEXT("mStatus"), EDockingStationStatus::DSS_FuelTypeWarning);
	ExpectWarning(StationRepresentation, TEXT("ColorPrimary"), Orange);

	// An actor of the wrong class, or none at all, has to be accepted without a warning.
	ExpectWarning(MakeRepresentation<UKRTrainRepresentation>(Vehicle), TEXT("ColorSecondary"), {});
	ExpectWarning(MakeRepresentation<UKRWheeledVehicleRepresentation>(nullptr), TEXT("ColorSecondary"), {});
}

TEST_F(FKindsTest, CompassLeavesOutTheLocalPlayerAndWhatHeDrives)
{
	FTestWorld& Client = Connect(World);
	APawn* Player = Client.GetPlayer()->GetPawn();
	// The checks below compare drivers with this pawn, and would prove nothing if it were null or
	// not controlled here.
	ASSERT_TRUE(Player && Player->IsLocallyControlled());
	// Spawned in the client's world, where the player is local, so that MakeRepresentation picks
	// the client's manager.
	AActor* Train = Client->SpawnActor<AKRTrain>();
	AActor* Info = Client->SpawnActor<AKRWheeledVehicleInfo>();
	AActor* Locomotive = Client->SpawnActor<AKRLocomotive>();
	AActor* Vehicle = Client->SpawnActor<AKRWheeledVehicle>();
	// The driver is found through a second actor: from the train to its locomotive, and from the
	// info to its vehicle.
	SetValue(Train, TEXT("mMultipleUnitMaster"), Locomotive);
	SetValue(Info, TEXT("mReplicatedVehicle"), Vehicle);
	const auto IsInCompass = [](UKRActorRepresentation* Representation)
	{
		// Set again before each refresh, so a false result can only come from the representation
		// itself and not from an earlier call.
		SetValue(Representation, TEXT("mShouldShowInCompass"), true);
		Representation->UpdateActorRepresentation();
		return Representation->GetShouldShowInCompass();
	};

	EXPECT_FALSE(IsInCompass(MakeRepresentation<UKRActorRepresentation>(Player)));
	// No driver, the local player, and somebody else: only the second takes the vehicle off the
	// compass.
	for (AActor* Driver : std::initializer_list<AActor*>{ nullptr, Player, Client->SpawnActor<AKRCharacterPlayer>() })
	{
		SetValue(Locomotive, TEXT("mDriver"), Driver);
		SetValue(Vehicle, TEXT("mDriver"), Driver);
		EXPECT_EQ(IsInCompass(MakeRepresentation<UKRTrainRepresentation>(Train)), Driver != Player);
		EXPECT_EQ(IsInCompass(MakeRepresentation<UKRWheeledVehicleRepresentation>(Info)), Driver != Player);
	}
}

TEST_F(FKindsTest, DistancesAreRoundedUpAndScaleANodesIcon)
{
	const auto* Ping = MakeRepresentation<UKRPingActorRepresentation>();
	auto* Node = MakeRepresentation<UKRResourceNodeRepresentation>();
	// Distances are in centimetres and any started metre counts: 1234 is 12.34 m and shows 13,
	// 1200 shows exactly 12, 1200.5 already shows 13, and 0 stays 0.
	for (const auto& [Distance, Metres] : { std::pair(1234.f, 13), std::pair(1200.f, 12), std::pair(1200.5f, 13), std::pair(0.f, 0) })
	{
		EXPECT_EQ(Ping->GetDynamicCompassRepresentationText(nullptr, Distance).ToString(), FString::Printf(TEXT("%d m"), Metres));
		EXPECT_EQ(Node->GetDynamicCompassRepresentationText(nullptr, Distance).ToString(), FString::Printf(TEXT("%d m away"), Metres));
	}
	// The icon shrinks with distance, from 0.75 at 50 m to 0.5 at 200 m.
	EXPECT_EQ(Node->CalculateCompassRepresentationScale(nullptr, 5000.f), 0.75f);
	EXPECT_EQ(Node->CalculateCompassRepresentationScale(nullptr, 20000.f), 0.5f);

	UMaterialInstanceDynamic* Effect = UMaterialInstanceDynamic::Create(Node->GetRepresentationCompassEffectMaterial(), nullptr);
	// The result says whether the effect goes on. It does so for a last argument up to and
	// including 3, and has ended at 3.1.
	EXPECT_TRUE(Node->UpdateRepresentationCompassEffectMaterial(Effect, nullptr, 0.f, 1.25f));
	EXPECT_EQ(Effect->K2_GetScalarParameterValue(TEXT("EffectAlpha")), 0.5f);
	EXPECT_TRUE(Node->UpdateRepresentationCompassEffectMaterial(Effect, nullptr, 0.f, 3.f));
	EXPECT_FALSE(Node->UpdateRepresentationCompassEffectMaterial(Effect, nullptr, 0.f, 3.1f));
}

TEST_F(FKindsTest, WellShowsTheShareOfItsOccupiedSatellites)
{
	// The scan makes the manager create the representation. It does not hold the node as its real
	// actor, but has the node's location all the same.
	auto* Core = World->SpawnActor<AKRResourceNodeFrackingCore>(AKRResourceNodeFrackingCore::StaticClass(), FTransform(FarAway));
	Core->ScanResourceNode_Local(0.f);
	UKRResourceNodeRepresentation* Representation = ManagerOf(World)->FindResourceNodeRepresentation(Core);
	ASSERT_NE(Representation, nullptr);
	EXPECT_EQ(Representation->GetRealActor(), nullptr);
	EXPECT_EQ(Representation->GetActorLocation(), FarAway);
	EXPECT_EQ(GetNameSafe(Representation->GetRepresentationCompassMaterial()), TEXT("Mat_Well"));
	// Paints a new material each time and returns its claimed flag, number of segments and value
	// as one string.
	const auto Well = [Representation]
	{
		const UMaterialInstanceDynamic* Material = Paint(Representation);
		return FString::Printf(TEXT("%.0f %.0f %.2f"), Material->K2_GetScalarParameterValue(TEXT("IsClaimed")),
			Material->K2_GetScalarParameterValue(TEXT("WellSegments")), Material->K2_GetScalarParameterValue(TEXT("WellValue")));
	};
	// Without satellites none is free, so the well counts as claimed.
	EXPECT_EQ(Well(), TEXT("1 0 0.01"));

	TArray<AKRResourceNodeFrackingSatellite*> Satellites;
	while (Satellites.Num() < 2)
	{
		// Spawning is deferred so that the satellite already knows its core when it begins play.
		auto* Satellite = Satellites.Add_GetRef(
			World->SpawnActorDeferred<AKRResourceNodeFrackingSatellite>(AKRResourceNodeFrackingSatellite::StaticClass(), FTransform()));
		SetValue(Satellite, TEXT("mCore"), Core);
		Satellite->FinishSpawning(FTransform());
	}
	Satellites[0]->SetIsOccupied(true);
	// The value is the occupied share plus 0.01: one of two gives 0.51, and both give 1.01. The
	// well is claimed only when no satellite is left free.
	EXPECT_EQ(Well(), TEXT("0 2 0.51"));
	Satellites[1]->SetIsOccupied(true);
	EXPECT_EQ(Well(), TEXT("1 2 1.01"));

	EXPECT_TRUE(Representation->GetShouldShowOnMap());
	// As a cluster the well leaves the map and changes its compass material, without a new
	// representation.
	Representation->SetIsCluster(true);
	EXPECT_FALSE(Representation->GetShouldShowOnMap());
	EXPECT_EQ(GetNameSafe(Representation->GetRepresentationCompassMaterial()), TEXT("Mat_Cluster"));
}

TEST_F(FKindsTest, NodesRepresentationGoesWithItsLastRevealOrWithTheNode)
{
	auto* Node = World->SpawnActor<AKRResourceNodeFrackingCore>(AKRResourceNodeFrackingCore::StaticClass(), FTransform(FarAway));
	const auto NumRepresentations = [this] { return RepresentationsOf(World, ERepresentationType::RT_Resource).Num(); };
	// Two reveals overlap. The local one is over after 1.5 seconds, but the server's still holds
	// the representation, which therefore goes as soon as that scan is removed.
	Node->ScanResourceNode_Local(1.f);
	Node->ScanResourceNodeScan_Server();
	Advance(1.5);
	EXPECT_EQ(NumRepresentations(), 1);
	Node->RemoveResourceNodeScan_Server();
	EXPECT_EQ(NumRepresentations(), 0);

	Node->ScanResourceNode_Local(1.f);
	EXPECT_EQ(NumRepresentations(), 1);
	// The new local reveal has not run out, so here it is the end of the node that takes the
	// representation away.
	Node->Destroy();
	EXPECT_EQ(NumRepresentations(), 0);
}

TEST_F(FKindsTest, NamedMarkerIsOnTheCompassAndAStampOnlyOnTheMap)
{
	FMapMarker Marker;
	Marker.MarkerID = 3;
	Marker.Location = FarAway;
	Marker.Scale = 2.f;
	Marker.CompassViewDistance = ECompassViewDistance::CVD_Mid;
	auto* Representation = NewObject<UKRMapMarkerRepresentation>(ManagerOf(World));
	ManagerOf(World)->AddRepresentation(Representation);
	// The same representation is a named marker first and a stamp second, so the second pass also
	// checks that Init replaces what the first one set. A stamp ignores the marker's view distance
	// and its scale of 2, and grows with the map instead.
	for (const bool bIsStamp : { false, true })
	{
		Marker.MapMarkerType = bIsStamp ? ERepresentationType::RT_Stamp : ERepresentationType::RT_MapMarker;
		Representation->Init(Marker);
		EXPECT_TRUE(ManagerOf(World)->UpdateRepresentation(Representation));
		EXPECT_EQ(Representation->GetActorLocation(), FarAway);
		EXPECT_EQ(Representation->GetShouldShowInCompass(), !bIsStamp);
		EXPECT_EQ(Representation->GetCompassViewDistance(), bIsStamp ? ECompassViewDistance::CVD_Off : ECompassViewDistance::CVD_Mid);
		EXPECT_EQ(Representation->GetScaleOnMap(), bIsStamp ? 1.f : 2.f);
		EXPECT_EQ(Representation->GetScaleWithMap(), bIsStamp);
		EXPECT_EQ(GetNameSafe(Representation->GetRepresentationCompassMaterial()), bIsStamp ? TEXT("Mat_Stamp") : TEXT("Mat_Marker"));
	}
	// Neither Init nor the two updates raise the replication version.
	EXPECT_EQ(Representation->GetReplicationVersion(), 0u);
	// The highlighted marker carries the data of the last Init, when Marker was a stamp.
	EXPECT_TRUE(CastChecked<UKRHighlightedMarker_MapMarker>(Representation->CreateHighlightedMarker(Representation))->mMapMarker == Marker);
	// Equality is more than a match of fields: two newly made markers are not equal.
	EXPECT_FALSE(FMapMarker() == FMapMarker());
}

TEST_F(FKindsTest, ClientKnowsWhatARadarTowerHasFound)
{
	using enum EScannableActorType;
	// Writes the type into the defaults of the item's class. Server and client run in one process
	// and share them, so only the found classes and counts have to travel.
	const auto Scannable = [this](const TCHAR* Package, EScannableActorType Type)
	{
		const TSubclassOf<UKRItemDescriptor> Class = LoadContentClass(Package);
		SetValue(ChangeDefaults<UKRItemDescriptor>(Class), TEXT("mScannableType"), Type);
		return Class;
	};
	const auto Signal = Scannable(TEXT("Items/Desc_SurveyStone"), RTWOT_WeakSignal);
	// The pairing of items and kinds is arbitrary; the test needs three classes that can be
	// loaded, one for each kind.
	const auto Animal = Scannable(TEXT("Items/Desc_TinOre"), RTWOT_Fauna);
	const auto Plant = Scannable(TEXT("Items/Desc_TinPlate"), RTWOT_Flora);
	FTestWorld& Server = Open();
	AMapPin* Tower = SpawnPin(Server, FarAway, true, UKRRadarTowerRepresentation::StaticClass());
	FTestWorld& Client = Connect(Server);

	const auto Scan = [&](const TMap<TSubclassOf<UKRItemDescriptor>, int32>& Found)
	{
		// The finds have to be in place before the pin's update, which sends the representation to
		// the client.
		CastChecked<UKRRadarTowerRepresentation>(RepresentationsOf(Server)[0])->UpdateScannedActors(Found);
		Tower->UpdateRepresentation();
		Advance(0.5);
		const auto* Representation = CastChecked<UKRRadarTowerRepresentation>(RepresentationsOf(Client)[0]);
		TArray<FScanObjectPair> Signals;
		TArray<TSubclassOf<UKRItemDescriptor>> Life;
		Representation->GetFoundWeakSignals(Signals);
		// Both getters append to the same array, so animals come before plants whatever the order
		// of the map.
		Representation->GetFoundFauna(Life);
		Representation->GetFoundFlora(Life);
		// Shows the number found only if there is exactly one signal.
		FString Result = Signals.Num() == 1 ? FString::FromInt(Signals[0].NumActorsFound) : FString(TEXT("none"));
		for (const TSubclassOf<UKRItemDescriptor>& Class : Life)
		{
			Result += Class == Animal ? TEXT(" animal") : TEXT(" plant");
		}
		return Result;
	};
	EXPECT_EQ(Scan({ { Plant, 1 }, { Signal, 2 }, { Animal, 3 } }), TEXT("2 animal plant"));
	// A scan replaces the one before it: the signal reads 5 rather than 2 + 5, and the plant is
	// gone. An empty scan clears everything.
	EXPECT_EQ(Scan({ { Signal, 5 }, { Animal, 3 } }), TEXT("5 animal"));
	EXPECT_EQ(Scan({}), TEXT("none"));
}
