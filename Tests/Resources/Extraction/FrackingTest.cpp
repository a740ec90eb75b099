/*
 * Tests a fracking site, where an activator on the core switches the satellites, and the taps on
 * these yield gas. FGasField gathers the core and its three vents in one world, and the fixture
 * class adds starting and measuring. The order of calls matters: a tap can be placed only after
 * the activator has run through its delay of about five seconds, and MeasureYield empties the taps
 * before it lets time pass. After a restart, or for a client, a new FGasField is made for that
 * world.
 */
#include "Buildables/KRBuildableFrackingActivator.h"
#include "Buildables/KRBuildableFrackingExtractor.h"
#include "ExtractionFixture.h"
#include "ExtractionKinds.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "Pipes.h"
#include "PowerGrid.h"
#include "UObject/StrongObjectPtr.h"

namespace
{
	using FActivator = AKRBuildableFrackingActivator;
	using FTap = AKRBuildableFrackingExtractor;
	using FSatellite = AKRResourceNodeFrackingSatellite;
	using enum EFrackingSatelliteState;

	/** The gas field of the start map, in one world. */
	struct FGasField
	{
		explicit FGasField(UWorld* InWorld)
			: World(InWorld)
			, Core(FindActor<AKRResourceNodeFrackingCore>(InWorld, TEXT("GasCore")))
		{
			// The tests rely on this order: the vents at 0, 1 and 2 give 30, 60 and 120 cubic
			// metres a minute.
			for (const TCHAR* Name : { TEXT("GasVent_Impure"), TEXT("GasVent_Normal"), TEXT("GasVent_Pure") })
			{
				Vents.Add(FindActor<FSatellite>(World, Name));
			}
		}

		FActivator* BuildActivator() const { return BuildOn<FActivator>(Core, TEXT("Build_PressureHead")); }
		FTap* BuildTap(int32 Vent) const { return BuildOn<FTap>(Vents[Vent], TEXT("Build_VentTap")); }

		/** Wires the activator to a wind wheel, which unlike a test source still gives power after a load. */
		AKRBuildableWire* Power(FActivator* Activator) const
		{
			return Wire(Activator, SpawnBuilding(World, TEXT("Generators/Build_WindWheel"), Core->GetActorLocation() + FVector(1000, 0, 0)));
		}

		int32 CountVents(EFrackingSatelliteState State) const
		{
			return Core->CountSatellites([State](const FSatellite& Vent) { return Vent.GetState() == State; });
		}

		/** Returns the gas that the taps have collected, and empties them. */
		int32 Drain() const
		{
			int32 Gas = 0;
			for (const FSatellite* const Vent : Vents)
			{
				if (const FTap* const Tap = Vent->GetExtractor())
				{
					Gas += CountOutput(Tap);
					Tap->GetOutputInventory()->Empty();
				}
			}
			return Gas;
		}

		UWorld* World;
		AKRResourceNodeFrackingCore* Core;
		TArray<FSatellite*> Vents;
	};

	class Fracking : public FBuildingFixture
	{
	protected:
		/** Returns what the field yields in the next ten seconds. With a tap on every vent, that is 35 cubic metres. */
		int32 MeasureYield(const FGasField& Field)
		{
			// Gas collected earlier does not belong to the measurement. All three vents give 210
			// cubic metres a minute, a sixth of which is 35, counted as 35'000 items.
			Field.Drain();
			Advance(10);
			return Field.Drain();
		}

		/** Builds a powered activator, waits for its delay, and builds a tap on every vent. */
		FActivator* StartField(const FGasField& Field)
		{
			FActivator* const Activator = Field.BuildActivator();
			Field.Power(Activator);
			// Longer than the delay, because an untouched vent accepts no tap.
			Advance(6);
			for (int32 Vent = 0; Vent < 3; ++Vent)
			{
				Field.BuildTap(Vent);
			}
			Advance(1);
			return Activator;
		}
	};
}

TEST_F(Fracking, ASiteGoesThroughActivationLossOfPowerAReloadAndANewActivator)
{
	const FLogLines Log;
	FTestWorld& World = Open();
	const FGasField Field(World);
	FActivator* const Activator = Field.BuildActivator();
	// These eight seconds without power must not count. If they did, the vents would be active
	// long before the next check, which expects them untouched.
	Advance(8);
	AKRBuildableWire* Line = Field.Power(Activator);
	Advance(4.8);
	EXPECT_EQ(Field.CountVents(FSS_Untouched), 3) << "The delay counts only while the activator produces.";
	EXPECT_FALSE(Field.Vents[0]->CanPlaceResourceExtractor());
	Advance(0.5);
	EXPECT_EQ(Field.CountVents(FSS_Active), 3);
	EXPECT_EQ(Activator->GetSatelliteNodeCount(), 3);
	EXPECT_FLOAT_EQ(Activator->GetPotentialExtractionPerMinute(), 30.f + 60.f + 120.f);

	for (int32 Vent = 0; Vent < 3; ++Vent)
	{
		EXPECT_FALSE(Field.Core->IsAllSatellitesOccupied());
		Field.BuildTap(Vent);
	}
	EXPECT_TRUE(Field.Core->IsAllSatellitesOccupied());
	Advance(1);
	// The tolerance leaves each of the three taps one cubic metre for a cycle cut off at the start
	// or the end.
	EXPECT_NEAR(MeasureYield(Field), 35'000, 3'000);

	Line->Destroy();
	Advance(0.5);
	// Inactive is not the same as untouched: such a vent still accepts a tap. The taps have no
	// wires of their own and lose their power together with the activator.
	EXPECT_EQ(Field.CountVents(FSS_Inactive), 3);
	EXPECT_FALSE(Field.Vents[0]->GetExtractor()->HasPower());
	EXPECT_TRUE(Field.Vents[0]->CanPlaceResourceExtractor());
	EXPECT_EQ(MeasureYield(Field), 0);

	Field.Power(Activator);
	Advance(0.5);
	EXPECT_EQ(Field.CountVents(FSS_Active), 3) << "The delay is waited only once.";

	// Holds the actors of the new world. From here on Field points into the old one and must not
	// be used.
	const FGasField Loaded(Restart(World));
	Advance(0.5);
	EXPECT_EQ(Loaded.Core->GetActivator()->GetConnectedExtractorCount(), 3);
	EXPECT_NEAR(MeasureYield(Loaded), 35'000, 3'000);

	Loaded.Core->GetActivator()->Destroy();
	EXPECT_FALSE(Loaded.Core->IsOccupied());
	FActivator* const Successor = Loaded.BuildActivator();
	Advance(0.5);
	// The new activator has no power yet, so the vents have to go off although they were active
	// under the one before.
	EXPECT_EQ(Loaded.CountVents(FSS_Inactive), 3);
	EXPECT_EQ(MeasureYield(Loaded), 0);

	Loaded.Power(Successor);
	// Half a second is enough: a site that was opened once does not wait for the delay again, even
	// under another activator.
	Advance(0.5);
	EXPECT_EQ(Successor->GetConnectedExtractorCount(), 3);
	EXPECT_NEAR(MeasureYield(Loaded), 35'000, 3'000);
	EXPECT_FALSE(Log.Contains(TEXT("has no core")));
}

TEST_F(Fracking, AnActivatorThatIsDestroyedWhileItsSwitchOnIsQueuedLeavesTheSiteOff)
{
	FTestWorld& World = Open();
	const FGasField Field(World);
	FActivator* const Activator = Field.BuildActivator();
	GivePower(Activator);
	AKRBuildableSubsystem::Get(World)->TickFactoryActors(0.1f);
	// One step past the whole delay. Ticking the factory directly leaves the switch-on in its
	// queue, which the assertion confirms; it gets its chance to run in the Advance after the
	// activator is gone.
	AKRBuildableSubsystem::Get(World)->TickFactoryActors(6.f);
	ASSERT_EQ(Field.CountVents(FSS_Untouched), 3);
	Activator->Destroy();
	Advance(0.2);
	EXPECT_EQ(Field.CountVents(FSS_Inactive), 3);
}

TEST_F(Fracking, ASaveWithASwitchOffStillQueuedYieldsNothingForFree)
{
	FTestWorld& World = Open();
	const FGasField Field(World);
	FActivator* const Activator = StartField(Field);
	Activator->SetIsProductionPaused(true);
	Advance(3);
	for (FSatellite* const Vent : Field.Vents)
	{
		Vent->SetActive(true); // As they still are at the end of the frame in which the activator stops.
	}

	const FGasField Loaded(Restart(World));
	Advance(0.2);
	// The vents were saved as active, yet the paused activator must keep the taps from yielding.
	EXPECT_EQ(MeasureYield(Loaded), 0);
}

TEST_F(Fracking, ThePotentialChangesTheDrawAtOnceAndEachExtractorAtTheEndOfItsCycle)
{
	const FGasField Field(Open());
	FActivator* const Activator = StartField(Field);
	// A dynamic delegate refers to its listener weakly, so the strong pointer is what keeps it
	// from garbage collection.
	const TStrongObjectPtr<UActivatorListener> Listener(NewObject<UActivatorListener>());
	Activator->CurrentPotentialChangedDelegate.AddDynamic(Listener.Get(), &UActivatorListener::OnPotential);
	const FTap* const SlowTap = Field.Vents[0]->GetExtractor(); // It is halfway through a cycle of two seconds.

	Activator->SetPendingPotential(0.5f);
	// The draw falls faster than the yield: 40 × 0.5^1.6 is about 13.2, while the yield is simply
	// halved, from 210 to 105.
	EXPECT_FLOAT_EQ(Activator->GetPowerInfo()->GetTargetConsumption(), 40.f * FMath::Pow(0.5f, 1.6f));
	EXPECT_FLOAT_EQ(Activator->GetPotentialExtractionPerMinute(), 105.f);
	EXPECT_EQ(Listener->Potentials, TArray<float>({ 0.5f }));
	Advance(0.5);
	// At 1.5 of its two seconds the tap still runs at the old potential. One second later it is
	// past the end of that cycle.
	EXPECT_EQ(SlowTap->GetCurrentPotential(), 1.f);
	Advance(1);
	EXPECT_EQ(SlowTap->GetCurrentPotential(), 0.5f);
	EXPECT_NEAR(MeasureYield(Field), 17'500, 2'000);

	Activator->SetIsProductionPaused(true);
	Advance(1);
	Activator->SetPendingPotential(1.f);
	// While the activator is paused, a higher potential must not lift the draw above the idle
	// value.
	EXPECT_EQ(Activator->GetPowerInfo()->GetTargetConsumption(), Activator->GetIdlePowerConsumption());
}

TEST_F(Fracking, AClientSeesTheStatesAndIsToldTheNumberOfExtractors)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	const FGasField Field(Server);
	Server->GetFirstPlayerController()->GetPawn()->SetActorLocation(Field.Core->GetActorLocation() + FVector(0, 1000, 100));
	FActivator* const Activator = Field.BuildActivator();
	Field.Power(Activator);
	Advance(7);

	FActivator* const Seen = FindBuildingAt<FActivator>(Client, Activator->GetActorLocation());
	ASSERT_TRUE(Seen);
	EXPECT_EQ(FGasField(Client).CountVents(FSS_Active), 3);
	EXPECT_EQ(Seen->GetSatelliteNodeCount(), 3);
	EXPECT_FLOAT_EQ(Seen->GetDefaultPotentialExtractionPerMinute(), 210.f);

	const TStrongObjectPtr<UActivatorListener> OnServer(NewObject<UActivatorListener>());
	const TStrongObjectPtr<UActivatorListener> OnClient(NewObject<UActivatorListener>());
	Activator->ConnectedExtractorCountChangedDelegate.AddDynamic(OnServer.Get(), &UActivatorListener::OnCount);
	Seen->ConnectedExtractorCountChangedDelegate.AddDynamic(OnClient.Get(), &UActivatorListener::OnCount);
	FTap* const Tap = Field.BuildTap(0);
	Field.BuildTap(1);
	Advance(2);
	Tap->Destroy();
	Advance(2);
	EXPECT_EQ(OnServer->Counts, TArray<int32>({ 1, 2, 1 }));
	// Both taps are built before the world ticks again, and replication sends only the latest
	// value of a property, so the client goes straight to 2.
	EXPECT_EQ(OnClient->Counts, TArray<int32>({ 2, 1 }));
}

TEST_F(Fracking, ADestroyedSatelliteIsSkippedAndADestroyedCoreStopsTheSite)
{
	const FGasField Field(Open());
	// The entry in Vents stays behind, so this test must not call Drain or MeasureYield, which go
	// through all of them.
	Field.Vents[0]->Destroy();
	FActivator* const Activator = Field.BuildActivator();
	Field.Power(Activator);
	Advance(6);
	const FTap* const Tap = Field.BuildTap(1);
	Advance(1);

	int32 NumRegistered = 0;
	EXPECT_EQ(Field.Core->GetNumOccupiedSatellites(NumRegistered), 1);
	// The destroyed vent still counts as registered but adds nothing to the rate, which is 60 +
	// 120 = 180. The pure vent has no tap, so the site is not fully occupied either.
	EXPECT_EQ(NumRegistered, 3);
	EXPECT_FALSE(Field.Core->IsAllSatellitesOccupied());
	EXPECT_FLOAT_EQ(Activator->GetDefaultPotentialExtractionPerMinute(), 180.f);
	EXPECT_TRUE(Tap->IsProducing());

	Field.Core->Destroy();
	Advance(3);
	EXPECT_FALSE(Activator->IsProducing());
	EXPECT_FALSE(Tap->IsProducing());
}

TEST_F(Fracking, ASatelliteReportsEachChangeOnceAndItsFirstActivationAsSuch)
{
	FTestWorld& World = Open();
	const FLogLines Log;
	World->SpawnActor<ARecordingSatellite>();
	EXPECT_EQ(Log.Count(TEXT("has no core")), 2); // At its construction, and when it begins play.

	// The content path has to be mounted before a class can be loaded from it.
	FPackageName::RegisterMountPoint(TEXT("/ExtractionTests/"), FPaths::ProjectDir() + TEXT("Tests/Resources/Extraction/Content/"));
	ARecordingSatellite* const Satellite = World->SpawnActorDeferred<ARecordingSatellite>(
		LoadContentClass(TEXT("/ExtractionTests/RecordingVent")), FTransform::Identity);
	// Spawning is deferred so that the core is in place before construction runs, which would
	// otherwise report that there is none.
	Satellite->SetCore(FGasField(World).Core);
	Satellite->FinishSpawning(FTransform::Identity);
	// Six calls make three changes. Switching off an untouched satellite is not reported, nor is a
	// repeated value, and only the first activation is marked as the first.
	for (const bool bActive : { false, true, true, false, false, true })
	{
		Satellite->SetActive(bActive);
		EXPECT_EQ(Satellite->WantsHighlight(), bActive);
	}
	const TArray<ARecordingSatellite::FStateChange> Expected = { { FSS_Active, true }, { FSS_Inactive, false }, { FSS_Active, false } };
	EXPECT_TRUE(Satellite->Changes == Expected);

	Satellite->SetIsOccupied(true);
	// The satellite is still active here; being occupied is enough to end the highlight.
	EXPECT_FALSE(Satellite->WantsHighlight());
}

TEST_F(Fracking, AnExtractorWithoutAWireFeedsAPipe)
{
	FTestWorld& World = Open();
	const FGasField Field(World);
	StartField(Field);
	FTap* const Tap = Field.Vents[1]->GetExtractor();
	LinkByPipe(FindComponent<UKRPipeConnectionComponent>(Tap, TEXT("PipeOutput0")), SpawnFluidSink(World, Tap->GetActorLocation() + FVector(900, 0, 100)));
	Advance(30);
	// This vent gives 60 cubic metres a minute, which is 1 a second. With the gas leaving through
	// the pipe, no more than one cycle's worth may pile up in the tap.
	EXPECT_NEAR(Tap->GetFlowRateSmoothed(), 1.f, 0.3f);
	EXPECT_LE(CountOutput(Tap), Tap->GetNumExtractedItemsPerCycle());
}
