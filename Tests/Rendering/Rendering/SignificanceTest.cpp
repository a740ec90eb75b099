/*
 * These tests check when objects gain or lose significance, how their ticks are slowed and how
 * distances are turned into ratings. Some run whole passes of the manager, either through frames
 * or through direct updates with a chosen viewpoint, while others call the static rating and
 * post-rating functions on a hand-made info record. Probes write down each event they get, so that
 * a test can compare the complete history and not just the final state. Static significance goes
 * by viewpoints and a range, network significance by the players' pawns and a box.
 */
#include "Audio/KRAmbientSoundSpline.h"
#include "Belts.h"
#include "Buildings.h"
#include "Components/BoxComponent.h"
#include "EngineUtils.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PhysicsVolume.h"
#include "GameFramework/PlayerController.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Machines.h"
#include "Particles/ParticleSystemComponent.h"
#include "Railroad/KRTrain.h"
#include "Rendering/KRSignificanceManager.h"
#include "SignificanceCounter.h"
#include "SignificanceProbes.h"
#include "SeedOf.h"

namespace
{
	using FLibrary = UKRBlueprintFunctionLibrary;
	using FManager = UKRSignificanceManager;
	using FInfo = USignificanceManager::FManagedObjectInfo;

	FVector AtX(double X) { return FVector(X, 0.0, 0.0); }

	class Significance : public FBuildingFixture
	{
	protected:
		// Makes the component the root of an otherwise empty actor, so the actor's location is the
		// component's. It is not added to the manager; a test does that itself or calls the rating
		// functions directly.
		template<class T = USignificanceProbe> static T* AddComponent(UWorld* World, const FVector& Location)
		{
			AActor* Owner = World->SpawnActor<AActor>();
			T* Component = NewObject<T>(Owner);
			Owner->SetRootComponent(Component);
			Component->RegisterComponent();
			Component->SetWorldLocation(Location);
			return Component;
		}

		static USignificanceProbe* AddStatic(UWorld* World, const FVector& Location, float Range)
		{
			USignificanceProbe* Probe = AddComponent(World, Location);
			// The range is set before the probe is added, so the manager cannot pick up the
			// default of 0.
			Probe->Range = Range;
			FLibrary::AddStaticSignificance(World, Probe);
			return Probe;
		}

		/** Gives the player a plain pawn that stays where it is put. */
		static APawn* GivePawn(APlayerController* Controller)
		{
			APawn* Pawn = Controller->GetWorld()->SpawnActor<APawn>();
			// Clients must receive the pawn however far away it is, since the tests move pawns
			// over long distances.
			Pawn->bAlwaysRelevant = true;
			// A plain pawn has no root component, and without one it could not be moved.
			USceneComponent* Root = NewObject<USceneComponent>(Pawn);
			Pawn->SetRootComponent(Root);
			Root->RegisterComponent();
			Controller->SetPawn(Pawn);
			return Pawn;
		}

		// Passes no viewpoint. That is enough for the network pass, which goes by the players'
		// pawns.
		static void Update(UWorld* World) { FLibrary::GetSignificanceManager(World)->Update({}); }
		static void UpdateFrom(UWorld* World, double X)
		{
			const FTransform Viewpoint(AtX(X));
			FLibrary::GetSignificanceManager(World)->Update(MakeArrayView(&Viewpoint, 1));
		}
	};

	/** Appends the gain or the loss that a change of state should cause. */
	void ExpectState(std::string& Events, bool bIsNear, const char* GainAndLoss)
	{
		// Gains and losses alternate and begin with a gain, so an odd length means that the object
		// is near at present. With "GL" recorded, a near object gets another G and a far one gets
		// nothing.
		if (bIsNear != (Events.size() % 2 == 1))
		{
			Events += GainAndLoss[bIsNear ? 0 : 1];
		}
	}
}

// Runs a server and two clients side by side and compares each world with a distance test over its
// own pawns. The server has to consider both players, a client only its own.
TEST_F(Significance, ServerAndClientsFollowAPlainDistanceTest)
{
	FTestWorld& Server = Open();
	FTestWorld* Worlds[] = { &Server, &OpenClient(Server, TEXT("?Name=Ada")), &OpenClient(Server, TEXT("?Name=Bo")) };
	Advance(1.0);

	struct FWatched
	{
		// The two probes stand at different places: one is in the static list, the other only in
		// the octree.
		USignificanceProbe* Static;
		USignificanceProbe* Net;
		std::string StaticEvents, NetEvents;
	};
	std::vector<FWatched> Watched[3];
	TArray<APawn*> Pawns[3];
	FRandomStream Random(SeedOf(3));
	const auto RandomPlace = [&] { return FVector(Random.FRandRange(-2e4, 2e4), Random.FRandRange(-2e4, 2e4), Random.FRandRange(0.0, 2e3)); };
	for (int32 Side = 0; Side < 3; ++Side)
	{
		for (auto It = (*Worlds[Side])->GetPlayerControllerIterator(); It; ++It)
		{
			Pawns[Side].Add(GivePawn(It->Get()));
		}
		ASSERT_EQ(Pawns[Side].Num(), Side == 0 ? 2 : 1);
		Advance(Side == 0 ? 1.0 : 0.0); // The server's pawns must have replicated, or they would later replace the clients' own.
		for (int32 Index = 0; Index < 150; ++Index)
		{
			// About one range in eleven is zero or negative, which must act as the 10000 used in
			// the comparison below.
			Watched[Side].push_back(
				{ AddStatic(*Worlds[Side], RandomPlace(), Random.FRandRange(-2000.f, 20000.f)), AddComponent(*Worlds[Side], RandomPlace()) });
			FLibrary::AddToServerSideSignificanceOctTree(Watched[Side].back().Net);
		}
	}

	for (int32 Step = 0; Step < 12; ++Step)
	{
		// Both players always move far enough for a new network pass of their worlds.
		FVector Places[] = { AtX(Step * 3000.0 - 18000.0), RandomPlace() };
		// The place is drawn again until it is at least 3000 away, because a move of up to 2500
		// starts no network pass and the expected events would then be wrong.
		while (FVector::Dist(Places[1], Pawns[2][0]->GetActorLocation()) < 3000.0)
		{
			Places[1] = RandomPlace();
		}
		for (int32 Player = 0; Player < 2; ++Player)
		{
			Pawns[0][Player]->SetActorLocation(Places[Player]);
			// Each client has its own pawn, separate from the server's, so both must be put at the
			// same place.
			Pawns[1 + Player][0]->SetActorLocation(Places[Player]);
		}
		// Longer than the half second between timed passes, so each step gets at least one.
		Advance(0.6);

		for (int32 Side = 0; Side < 3; ++Side)
		{
			for (FWatched& Each : Watched[Side])
			{
				const double Range = Each.Static->Range > 0.f ? Each.Static->Range : 10000.0;
				const auto IsInRange = [&](APawn* Pawn) { return FVector::Dist(Pawn->GetActorLocation(), Each.Static->GetComponentLocation()) <= Range; };
				// The network test is a box with a half size of 5000 on each axis. An offset of
				// (4900, 4900, 0) counts, although it is about 6930 long.
				const auto IsInBox = [&](APawn* Pawn) { return (Pawn->GetActorLocation() - Each.Net->GetComponentLocation()).GetAbsMax() <= 5000.0; };
				ExpectState(Each.StaticEvents, Pawns[Side].ContainsByPredicate(IsInRange), "GL");
				ExpectState(Each.NetEvents, Pawns[Side].ContainsByPredicate(IsInBox), "gl");
				// Comparing the whole history also catches a needless loss that is followed at
				// once by a gain.
				ASSERT_EQ(Each.Static->Events, Each.StaticEvents) << "world " << Side << ", step " << Step;
				ASSERT_EQ(Each.Net->Events, Each.NetEvents) << "world " << Side << ", step " << Step;
			}
		}
	}
}

TEST_F(Significance, TimedPassWakesTheSampleActorAndCarriesTheRestOver)
{
	FTestWorld& World = Open();
	APawn* Pawn = GivePawn(World.Join());
	ASignificanceCounter* Counter = *TActorIterator<ASignificanceCounter>(World.Get());
	const auto FrameAt = [&](double Offset, float Seconds)
	{
		// The offset is measured from the counter, wherever the level has put it. It gains at 8000
		// and loses at 8001.
		Pawn->SetActorLocation(Counter->GetActorLocation() + AtX(Offset));
		Tick(Seconds);
		return std::pair(Counter->mNumGains, Counter->mNumLosses);
	};

	EXPECT_EQ(FrameAt(8000.0, 0.25f), std::pair(0, 0));
	EXPECT_EQ(FrameAt(8000.0, 0.25f), std::pair(0, 0)) << "exactly the period is not yet enough";
	EXPECT_EQ(FrameAt(8000.0, 0.25f), std::pair(1, 0));
	EXPECT_EQ(FrameAt(8001.0, 0.3f), std::pair(1, 1)) << "a quarter of a second was left over";
}

// Shows that the network pass compares a pawn with its place at the last pass that ran, and that
// new objects are found without any movement.
TEST_F(Significance, NetworkPassWaitsForAPlayerToMoveFarEnough)
{
	FTestWorld& World = Open();
	APlayerController* Player = World.Join();
	APawn* Pawn = GivePawn(Player);
	// Uses up the pass that the new player causes, so the first gain below comes from the newly
	// added probe.
	Update(World);
	USignificanceProbe* Probe = AddComponent(World, AtX(5000.0));
	USignificanceProbe* Destroyed = AddComponent(World, AtX(5000.0));
	// The probe is added twice on purpose and must still get a single event.
	for (USignificanceProbe* Each : { Probe, Probe, Destroyed })
	{
		FLibrary::AddToServerSideSignificanceOctTree(Each);
	}
	const auto EventsAt = [&](double X)
	{
		Pawn->SetActorLocation(AtX(X));
		Update(World);
		return Probe->Events;
	};

	EXPECT_EQ(EventsAt(0.0), "g") << "a box that only touches counts, and nobody has to move to find what is new";
	// Destroyed without being removed from the octree, so the later passes must cope with an entry
	// whose object is gone.
	Destroyed->GetOwner()->Destroy();
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	// The probe is now 7500 away, outside its box, but the pawn has moved only 2500 and no pass
	// runs.
	EXPECT_EQ(EventsAt(-2500.0), "g");
	// The move counts from 0, where the last pass ran. If the skipped update had stored -2500,
	// this would be a move of 1 and the loss would never come.
	EXPECT_EQ(EventsAt(-2501.0), "gl");
	EXPECT_EQ(EventsAt(5000.0), "glg");
	World.Leave(Player);
	Update(World);
	EXPECT_EQ(Probe->Events, "glg") << "nothing is lost when the last player leaves";

	// The probe last had a gain. Removal must neither add the matching loss nor let the new player
	// cause further events.
	FLibrary::RemoveFromServerSideSignificanceOctTree(Probe);
	Pawn = GivePawn(World.Join(TEXT("?Name=Bo")));
	EXPECT_EQ(EventsAt(5000.0), "glg");
	EXPECT_EQ(EventsAt(50000.0), "glg");
}

TEST_F(Significance, HandlersMayAddAndRemoveObjectsAndDestroyedOnesAreDropped)
{
	FTestWorld& World = OpenWorld();
	USignificanceProbe* First = AddStatic(World, AtX(0.0), 100.f);
	USignificanceProbe* Removed = AddStatic(World, AtX(0.0), 100.f);
	USignificanceProbe* Added = nullptr;
	// The handler runs in the middle of a pass and changes the list that the pass works on: it
	// removes its own object and one still waiting, and adds a new one.
	First->OnEvent = [&]
	{
		FLibrary::RemoveStaticSignificance(World, First);
		FLibrary::RemoveStaticSignificance(World, Removed);
		Added = AddStatic(World, AtX(0.0), 100.f);
	};
	USignificanceProbe* FarAway = AddStatic(World, AtX(1e6), 100.f);
	// An actor without the significance interface, a null object and a null world must all leave
	// the pass intact.
	FLibrary::AddStaticSignificance(World, World->SpawnActor<AActor>());
	FLibrary::AddStaticSignificance(World, nullptr);
	FLibrary::AddStaticSignificance(nullptr, First);

	UpdateFrom(World, 0.0);
	// Destroyed without being removed from the manager, so the next pass meets a stale entry.
	FarAway->DestroyComponent();
	// Gives the probe added by the handler a second chance to gain; whether it does so in the
	// first pass or here makes no difference to the result.
	UpdateFrom(World, 0.0);
	UpdateFrom(World, 500.0);
	EXPECT_EQ(First->Events, "G");
	EXPECT_EQ(Removed->Events, "");
	EXPECT_EQ(Added->Events, "GL");
	EXPECT_EQ(FLibrary::GetSignificanceManager(World)->GetNumStaticObjects(), 2);
}

// A managed tick is reported when its level changes, not at each pass, so seven viewpoints give
// five reports for one probe and three for the other.
TEST_F(Significance, ManagedTickIsToldEachChangeOfLevel)
{
	FTestWorld& World = OpenWorld();
	USignificanceProbe* Five = AddStatic(World, AtX(0.0), 1000.f);
	USignificanceProbe* One = AddStatic(World, AtX(0.0), 1000.f);
	// The number of levels is set after the probes were added, so the pass has to ask for it.
	Five->NumLevels = 5;
	One->NumLevels = 1;
	for (const double X : { 5000.0, 0.0, 100.0, 500.0, 1000.0, 1001.0, 3000.0 })
	{
		UpdateFrom(World, X);
	}
	using FRates = std::vector<std::pair<float, bool>>;
	// The values fit five levels that are 0.125 apart. At 500 of 1000 the level is 2.5 rounded
	// down, giving 0.25; at 1000 it is held at 4, giving 0.5. Out of range it is 5, with the tick
	// off. X = 100 stays on level 0 and 3000 stays out of range, so neither is reported.
	EXPECT_EQ(Five->TickRates, (FRates{ { 0.625f, false }, { 0.f, true }, { 0.25f, true }, { 0.5f, true }, { 0.625f, false } }));
	EXPECT_EQ(One->TickRates, (FRates{ { 0.f, false }, { 0.f, true }, { 0.f, false } }));
}

TEST_F(Significance, AnObjectAddedByTypeGainsOnlyWithoutAnEnabledManager)
{
	FTestWorld& World = OpenWorld();
	FManager* Manager = FLibrary::GetSignificanceManager(World);
	USignificanceProbe* Probe = AddComponent(World, AtX(0.0));
	// Adding by type sets the probe up, which records S, but the pass that follows brings no gain
	// even at distance 0.
	FLibrary::AddGenericTickObjectToSignificanceManager(World, Probe);
	UpdateFrom(World, 0.0);
	EXPECT_EQ(Probe->Events, "S");

	EXPECT_EQ(Manager->GetClosestGainSignificanceData(Probe, 750.f).SignificanceType, EKRSignificanceType::LowGainSignificance);
	EXPECT_EQ(Manager->GetClosestGainSignificanceData(Probe, 1500.f).SignificanceType, EKRSignificanceType::HighGainSignificance);
	// The probe's own range is set just before the last query, which must then answer with the
	// custom type.
	Probe->Range = 250.f;
	EXPECT_EQ(Manager->GetClosestGainSignificanceData(Probe, 500.f).SignificanceType, EKRSignificanceType::CustomGainSignificance);

	// With the manager disabled, the two calls that add the probe and the update must together
	// cause exactly one gain.
	Manager->mIsEnabled = false;
	FLibrary::AddGainSignificanceObjectToSignificanceManager(World, Probe, 500.f);
	FLibrary::AddStaticSignificance(World, Probe);
	UpdateFrom(World, 0.0);
	EXPECT_EQ(Probe->Events, "SG");
}

// Feeds single distances to each rating function. Most expected values fall evenly with distance:
// a generic tick at 5000 gives 0.75 and at 20000 gives 0. For boxes, half the diagonal is taken
// off first, so 4300 counts as 4000. A viewpoint inside the bounds gives 0.99.
TEST_F(Significance, EvaluatorsRateTheDistance)
{
	FTestWorld& World = OpenWorld();
	USignificanceProbe* Probe = AddComponent(World, AtX(0.0));
	Probe->Range = 2000.f;
	UBoxComponent* Box = AddComponent<UBoxComponent>(World, AtX(0.0));
	Box->SetBoxExtent(FVector(200.0, 200.0, 100.0)); // Its corners are 300 from its centre.
	AVolume* Volume = World->SpawnActor<APhysicsVolume>();
	UBoxComponent* VolumeBox = NewObject<UBoxComponent>(Volume);
	VolumeBox->SetBoxExtent(FVector(1000.0));
	VolumeBox->RegisterComponent();

	// The functions are static and take a bare info record, so nothing here has to be registered
	// with the manager. The root of three in one row is half the diagonal of a box with half size
	// 1; without it 1000 remain, half of the probe's range of 2000.
	const struct
	{
		float (*Evaluator)(FInfo*, const FTransform&);
		UObject* Object;
		double X;
		float Expected;
	} Cases[] = {
		{ &FManager::GenericTickSignificance, Probe, 5000.0, 0.75f },
		{ &FManager::GenericTickSignificance, Probe, 20000.0, 0.f },
		{ &FManager::ParticleTickSignificance, Probe, 40000.0, 0.5f },
		{ &FManager::LowDistanceSignificance, Box->GetOwner(), 100.0, 0.99f },
		{ &FManager::LowDistanceSignificance, Box->GetOwner(), 4300.0, 0.5f },
		{ &FManager::MidDistanceSignificance, Box->GetOwner(), 4300.0, 0.75f },
		{ &FManager::HighDistanceSignificance, Box->GetOwner(), 6300.0, 0.75f },
		{ &FManager::CustomDistanceSignificance, Box->GetOwner(), 2300.0, 0.8f },
		{ &FManager::CustomDistanceSignificance, Probe, 1000.0 + std::sqrt(3.0), 0.5f },
		{ &FManager::AudioVolumeSignificance, Volume, 500.0, 0.99f },
		{ &FManager::AudioVolumeSignificance, Volume, 6000.0, 0.75f },
		{ &FManager::FactorySignificance, Probe, 0.0, 0.f },
		{ &FManager::TrainSignificance, World->SpawnActor<AKRTrain>(), 11000.0, 0.75f },
		{ &FManager::AmbientSoundSplineSignificance, World->SpawnActor<AKRAmbientSoundSpline>(), -1025.0, 0.75f },
	};
	for (const auto& Case : Cases)
	{
		FInfo Info(Case.Object, NAME_None, nullptr);
		EXPECT_NEAR(Case.Evaluator(&Info, FTransform(AtX(Case.X))), Case.Expected, 1e-5) << "case " << &Case - Cases;
	}

	FInfo Info(Probe, NAME_None, nullptr);
	// The rating goes straight into the step that acts on it, so this checks that the two agree on
	// what counts as far.
	FManager::GainSignificanceOnDistancePostSignificance(&Info, 0.5f, FManager::LowDistanceSignificance(&Info, FTransform(AtX(1e6))), false);
	EXPECT_EQ(Probe->Events, "L") << "the far value lies below the threshold";
}

// The belt starts at 1000 and is 4000 long, so its middle is at 3000. Both viewpoints are chosen
// so that measuring from the actor would give the opposite answer.
TEST_F(Significance, ABeltIsMeasuredFromTheMiddleOfItsSpline)
{
	FTestWorld& World = Open();
	AKRBuildableConveyorBelt* Belt = SpawnBeltRun(World, SlowBelt, AtX(1000.0), { 4000.f })[0];
	const double Middle = 3000.0;
	const double Range = Belt->GetSignificanceRange();

	// This is 10 within range of the middle but Range + 1990 from the actor.
	UpdateFrom(World, Middle + Range - 10.0);
	EXPECT_TRUE(Belt->GetIsSignificant()) << "the actor's location is out of range here";
	UpdateFrom(World, Middle - Range - 10.0);
	EXPECT_FALSE(Belt->GetIsSignificant()) << "the actor's location is in range here";
}

TEST_F(Significance, AMachineWakesWithinItsRangeAndIsRatedFromItsBounds)
{
	FTestWorld& World = Open();
	AKRBuildableFactory* Machine = SpawnMachine(World, TEXT("Build_Roller"), nullptr);
	const double Range = Machine->GetSignificanceRange();

	UpdateFrom(World, Range - 10.0);
	EXPECT_TRUE(Machine->GetIsSignificant());
	UpdateFrom(World, Range + 10.0);
	EXPECT_FALSE(Machine->GetIsSignificant());

	const FBox& Bounds = Machine->GetCachedBounds();
	// Half the diagonal is taken off the distance, which leaves a quarter of the range and so a
	// rating of 1 - 0.25 = 0.75.
	const FTransform Viewpoint(Bounds.GetCenter() + AtX(Bounds.GetExtent().Size() + Range / 4.0));
	FInfo Info(Machine, NAME_None, nullptr);
	EXPECT_NEAR(FManager::FactorySignificance(&Info, Viewpoint), 0.75f, 1e-5);
}

// Each row gives an old and a new rating with the event, tick interval and tick state they must
// lead to. The direction matters: 0.85 sets an interval of 0.03 when falling from 0.9, but 0 when
// rising from 0.8. A rating of 0.01 is still a loss and 0.02 a gain, while ticking needs at least
// 0.1. An old value of -1 stands for an object that has not been rated yet.
TEST_F(Significance, OldAndNewValueDecideEventsAndTicks)
{
	FTestWorld& World = OpenWorld();
	// No row expects 9 to be set, so finding it afterwards proves that the interval was left
	// alone.
	constexpr float Unchanged = 9.f;
	const struct
	{
		float Old, New;
		const char* Events;
		float Interval;
		bool bTicksBefore, bTicksAfter;
	} Cases[] = {
		{ -1.f, 0.9f, "G", 0.f, false, true },
		{ -1.f, 0.02f, "G", 0.5f, true, false },
		{ -1.f, 0.01f, "L", 0.5f, true, false },
		{ 0.9f, 0.85f, "", 0.03f, true, true },
		{ 0.8f, 0.85f, "", 0.f, true, true },
		{ 0.7f, 0.8f, "", Unchanged, true, true },
		{ 0.7f, 0.65f, "", 0.1f, true, true },
		{ 0.5f, 0.3f, "", 0.3f, true, true },
		{ 0.5f, 0.08f, "", 0.5f, true, false },
		{ 0.08f, 0.1f, "", Unchanged, false, true },
		{ 0.06f, 0.f, "L", 0.5f, false, false },
		{ 0.f, 0.02f, "G", Unchanged, false, false },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(testing::Message() << Case.Old << " to " << Case.New);
		USignificanceProbe* Probe = AddComponent(World, AtX(0.0));
		// Without this the component would ignore the calls that switch its tick on and off.
		Probe->PrimaryComponentTick.bCanEverTick = true;
		Probe->SetComponentTickInterval(Unchanged);
		Probe->SetComponentTickEnabled(Case.bTicksBefore);
		FInfo Info(Probe, NAME_None, nullptr);

		FManager::FactoryPostSignificance(&Info, Case.Old, Case.New, true);
		EXPECT_TRUE(Probe->Events.empty() && Probe->GetComponentTickInterval() == Unchanged) << "the final call does nothing";
		FManager::FactoryPostSignificance(&Info, Case.Old, Case.New, false);
		EXPECT_EQ(Probe->Events, Case.Events);
		EXPECT_EQ(Probe->GetComponentTickInterval(), Case.Interval);
		EXPECT_EQ(Probe->IsComponentTickEnabled(), Case.bTicksAfter);
	}
}

TEST_F(Significance, ImpactEffectsNeedALocalViewerWhoCanSeeThem)
{
	FTestWorld& Server = Open();
	Server.Join();
	// The joined player is remote, so the server has no local viewer and refuses even an effect
	// nearby that skips the sight test.
	EXPECT_FALSE(FLibrary::ImpactEffectIsRelevant(Server, nullptr, AtX(10.0), 5000.f, 5000.f, true));

	FTestWorld& World = OpenClient(Server, TEXT("?Name=Ada"));
	for (TActorIterator<APawn> It(World); It; ++It)
	{
		It->SetActorEnableCollision(false); // The other player's character may stand in the way.
	}
	FVector Eyes;
	FRotator Rotation;
	World.GetPlayer()->GetActorEyesViewPoint(Eyes, Rotation);
	// Measured from the eyes along the view, so a negative distance lies behind the viewer.
	const auto Ahead = [&](double Distance) { return Eyes + Rotation.Vector() * Distance; };
	const auto IsRelevant = [&](double Distance, bool bSkipSight)
	{ return FLibrary::ImpactEffectIsRelevant(World, nullptr, Ahead(Distance), 5000.f, 500.f, bSkipSight); };

	// The limit of 5000 is inclusive here, whereas the plain distance check below excludes it and
	// ignores the direction of view.
	EXPECT_TRUE(IsRelevant(5000.0, false));
	EXPECT_FALSE(FLibrary::ImpactEffectIsWithinDistance(World, nullptr, Ahead(5000.0), 5000.f));
	EXPECT_TRUE(FLibrary::ImpactEffectIsWithinDistance(World, nullptr, Ahead(-4999.0), 5000.f));
	EXPECT_FALSE(IsRelevant(5001.0, true));
	// Behind the viewer the shorter limit of 500 applies: 1000 is too far and 400 is near enough.
	EXPECT_FALSE(IsRelevant(-1000.0, true));
	EXPECT_TRUE(IsRelevant(-400.0, false));

	// The box stands between the eyes and the effect, so only a call that skips the sight test
	// still succeeds.
	AddComponent<UBoxComponent>(World, Ahead(1000.0))->SetCollisionProfileName(TEXT("BlockAll"));
	EXPECT_FALSE(IsRelevant(2000.0, false));
	EXPECT_TRUE(IsRelevant(2000.0, true));
}

TEST_F(Significance, FarParticlesKeepOnlyTheirImportantEmitters)
{
	using ELevel = EParticleSignificanceLevel;
	UParticleSystemComponent* Particles = AddComponent<UParticleSystemComponent>(OpenWorld(), AtX(0.0));
	FInfo Info(Particles, NAME_None, nullptr);
	// The ratings first rise and then fall, so the level has to follow in both directions.
	const std::pair<float, ELevel> Steps[] = { { 0.3f, ELevel::Medium }, { 0.6f, ELevel::High }, { 1.f, ELevel::Critical }, { 0.9f, ELevel::High },
		{ 0.5f, ELevel::Medium }, { 0.1f, ELevel::Low } };
	float Old = -1.f;
	for (const auto& [New, Level] : Steps)
	{
		// The exchange hands over the previous rating and stores the new one for the next round.
		// Unlike the factory step, this one must act on a final call too.
		FManager::ParticleTickPostSignificance(&Info, std::exchange(Old, New), New, true);
		EXPECT_EQ(Particles->RequiredSignificance, Level) << New;
	}
}

TEST_F(Significance, ABatchKeepsOnlyTheNearestPipesSignificant)
{
	FTestWorld& World = Open();
	FManager* Manager = FLibrary::GetSignificanceManager(World);
	TArray<ABatchPipe*> Pipes;
	for (int32 Index = 0; Index < 5; ++Index)
	{
		Pipes.Add(SpawnBuilding<ABatchPipe>(World, ABatchPipe::StaticClass(), FTransform(AtX(Index * 1000.0))));
		// The qualified name calls the engine's own registration and bypasses any override in the
		// derived manager, so the tag and the rating function are exactly those given here.
		Manager->USignificanceManager::RegisterObject(Pipes.Last(), TEXT("PipelineSignificance"), &FManager::GenericTickSignificance);
	}
	const auto SignificantFrom = [&](double X)
	{
		const FTransform Viewpoint(AtX(X));
		// The engine's update has to come first, because it stores the ratings by which the pipes
		// are then chosen.
		Manager->USignificanceManager::Update(MakeArrayView(&Viewpoint, 1));
		Manager->UpdatePipelines();
		std::string Flags;
		for (const ABatchPipe* Pipe : Pipes)
		{
			Flags += Pipe->GetIsSignificant() ? 'x' : '-';
		}
		return Flags;
	};
	// The three nearest stay significant. From 0 those are the pipes at 0, 1000 and 2000; the
	// others lose although they too have a rating above zero.
	EXPECT_EQ(SignificantFrom(0.0), "xxx--");
	EXPECT_EQ(SignificantFrom(4000.0), "--xxx");
	EXPECT_EQ(SignificantFrom(2000.0), "-xxx-");
}
