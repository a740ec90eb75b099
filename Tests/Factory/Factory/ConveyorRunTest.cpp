/*
 * Tests how linked belts are gathered into runs, how chain actors take over the ticking of a run,
 * and how runs are dealt to the workers. The probes count or log their ticks, which shows who was
 * ticked and in what order. Grouping follows as soon as a belt comes or goes, while chains appear
 * in the next sub-step. A test that wants to see the belts themselves tick must therefore call
 * GoWithoutChains after building and before it measures.
 */
#include "Algo/Reverse.h"
#include "EngineUtils.h"
#include "FactoryFixture.h"
#include "Math/RandomStream.h"
#include "NetworkAudit.h"
#include "SeedOf.h"

class ConveyorRuns : public FFactoryFixture
{
public:
	/** Builds a belt between two buildings, either of which may be null. */
	ABeltProbe* SpawnBelt(const AActor* From, const AActor* To = nullptr, const TFunction<void(ABeltProbe&)>& BeforeFinish = nullptr) const
	{
		// All belts stand at the same spot, so links alone decide what belongs together. They are
		// made before the spawn is finished, so that the belt enters the game with its neighbours
		// known.
		return SpawnBuilding<ABeltProbe>(*World, ABeltProbe::StaticClass(), FTransform(FRotator(0, 90, 0), FVector(500, 600, 700)),
			[&](ABeltProbe& Belt)
			{
				if (From)
				{
					LinkBuildings(From, &Belt);
				}
				if (To)
				{
					LinkBuildings(&Belt, To);
				}
				if (BeforeFinish)
				{
					BeforeFinish(Belt);
				}
			});
	}

	/** Lets the chains form and dissolves them again, so that the conveyors themselves are ticked from now on. */
	void GoWithoutChains() const
	{
		// The sub-step comes first because it is what creates the chains. Without it they would
		// appear in the next one and tick in place of the belts.
		RunSubStep();
		for (const TUniquePtr<FConveyorTickGroup>& Group : Subsystem().GetConveyorGroups())
		{
			Subsystem().RemoveChainActorFromConveyorGroup(Group.Get());
		}
	}

	/** Builds a machine, or a belt from any free output to any free input, or dismantles one of either. */
	void BuildOrDismantleSomething(FRandomStream& Random) const
	{
		TArray<AKRBuildable*> Buildings = Subsystem().GetAllBuildables();
		Buildings.RemoveAll([](const AKRBuildable* Building) { return !Building->IsA<ATickProbe>() && !Building->IsA<ABeltProbe>(); });
		const auto PickWithFreePort = [&](EFactoryConnectionDirection Direction) -> const AActor*
		{
			const AActor* const Building = Buildings[Random.RandHelper(Buildings.Num())];
			const auto IsFree = [Direction](const UKRFactoryConnectionComponent* Port) { return Port->GetDirection() == Direction && !Port->IsConnected(); };
			return TInlineComponentArray<UKRFactoryConnectionComponent*>(Building).ContainsByPredicate(IsFree) ? Building : nullptr;
		};
		// Below 100 buildings, 2 of 10 choices build a machine, 5 a belt and 3 dismantle. From 100
		// on the choice is fixed at 9, which dismantles, so the number cannot grow further.
		const int32 Choice = Buildings.Num() < 100 ? Random.RandHelper(10) : 9;
		// The check for an empty list comes before the branches that pick from it, as they need at
		// least one entry.
		if (Choice < 2 || Buildings.IsEmpty())
		{
			SpawnProbe();
		}
		else if (Choice < 7)
		{
			// The output is picked in a statement of its own, because two arguments of one call
			// could draw their random numbers in either order. A pick without a free port gives
			// null, which leaves that end of the belt open.
			const AActor* const From = PickWithFreePort(EFactoryConnectionDirection::FCD_OUTPUT);
			SpawnBelt(From, PickWithFreePort(EFactoryConnectionDirection::FCD_INPUT));
		}
		else
		{
			Buildings[Random.RandHelper(Buildings.Num())]->Destroy();
		}
	}

	/** Checks that these belts, given in the direction of travel, are one whole run. */
	void ExpectRun(TArray<AKRBuildableConveyorBase*> Belts) const
	{
		// A run is stored with its most downstream belt first. A, B, C in the direction of travel
		// are held as C, B, A with the flags 1, 2, 4, and the next to tick is the neighbour
		// upstream. A belt on its own is both ends at once: 1 + 4 = 5. The list must not be empty.
		Algo::Reverse(Belts);
		const FConveyorTickGroup* Group = Subsystem().FindConveyorGroup(Belts[0]);
		ASSERT_TRUE(Group && Group->Conveyors == Belts);
		for (int32 Index = 0; Index < Belts.Num(); ++Index)
		{
			const bool bIsLast = Index == Belts.Num() - 1;
			EXPECT_EQ(Subsystem().FindConveyorGroup(Belts[Index]), Group);
			EXPECT_EQ(Belts[Index]->GetConveyorChainFlags(), Index == 0 ? (bIsLast ? 5 : 1) : (bIsLast ? 4 : 2));
			EXPECT_EQ(Belts[Index]->GetNextTickConveyor(), bIsLast ? nullptr : Belts[Index + 1]);
			EXPECT_EQ(Belts[Index]->GetConveyorChainActor(), Group->ChainActor);
		}
	}
};

TEST_F(ConveyorRuns, MatchASimpleModelWhileRandomBeltsComeAndGo)
{
	// The model is a line of places; neighbouring belts are one run. The two outer places stay empty.
	constexpr int32 NumPlaces = 40;
	// The empty outer places spare the neighbour lookup a bounds check, and the one at the end
	// closes the last run in the loop below.
	ABeltProbe* Line[NumPlaces + 2] = {};
	FRandomStream Random(SeedOf(11));
	for (int32 Change = 0; Change < 1500 && !HasFailure(); ++Change)
	{
		const int32 Place = 1 + Random.RandHelper(NumPlaces);
		// An empty place is always filled and a filled one is cleared in 4 of 10 cases, so the
		// line settles at about 1 / 1.4, or 71 percent full.
		if (!Line[Place])
		{
			Line[Place] = SpawnBelt(Line[Place - 1], Line[Place + 1]);
		}
		else if (Random.FRand() < 0.4f)
		{
			std::exchange(Line[Place], nullptr)->Destroy();
		}
		// Between sub-steps only the grouping is compared, since a run may not have its chain yet.
		// Every fifth change also demands exactly one chain per run, which exposes chains left
		// over from split or merged runs.
		const bool bTicked = Change % 5 == 0;
		if (bTicked)
		{
			RunSubStep();
		}

		int32 NumRuns = 0;
		TArray<AKRBuildableConveyorBase*> Run;
		for (ABeltProbe* Belt : Line)
		{
			if (Belt)
			{
				Run.Add(Belt);
			}
			else if (!Run.IsEmpty())
			{
				ExpectRun(Run);
				EXPECT_TRUE(!bTicked || IsValid(Run[0]->GetConveyorChainActor()));
				Run.Reset();
				++NumRuns;
			}
		}
		EXPECT_EQ(Subsystem().GetConveyorGroups().Num(), NumRuns);
		if (bTicked)
		{
			int32 NumChains = 0;
			for (TActorIterator<AKRConveyorChainActor> It(*World); It; ++It)
			{
				++NumChains;
			}
			EXPECT_EQ(NumChains, NumRuns);
			EXPECT_TRUE(NetworksMatchConnections(*World)) << "change " << Change;
		}
	}
}

TEST_F(ConveyorRuns, ALoopIsOneRunAndStaysOneWhenItIsOpened)
{
	ABeltProbe* A = SpawnBelt(nullptr);
	ABeltProbe* B = SpawnBelt(A);
	ABeltProbe* C = SpawnBelt(B);
	ABeltProbe* Closing = SpawnBelt(C, A);
	// A loop has no natural start, so the run begins at the belt that closed it. Once B is gone
	// the start is C, so the run has to be reordered and not merely shortened.
	ExpectRun({ Closing, A, B, C });
	B->Destroy();
	ExpectRun({ C, Closing, A });
	RunSubStep();
	EXPECT_TRUE(NetworksMatchConnections(*World));
}

TEST_F(ConveyorRuns, RegroupByTheirLinksWhenAnAttachmentIsBuiltIn)
{
	ABeltProbe* A = SpawnBelt(nullptr);
	ABeltProbe* B = SpawnBelt(A);
	ABeltProbe* C = SpawnBelt(B);
	RunSubStep();
	// The link is cut first because the split groups the belts by the links it finds.
	B->GetConnection1()->ClearConnection();
	Subsystem().SplitConveyorGroupFromAttachment(B);
	ExpectRun({ A, B });
	ExpectRun({ C });
	// The old chain covered all three belts, so none is left until the next sub-step makes new
	// ones.
	EXPECT_EQ(A->GetConveyorChainActor(), nullptr);
	RunSubStep();
	EXPECT_TRUE(NetworksMatchConnections(*World));
}

TEST_F(ConveyorRuns, ChooseTheChainClassByTheirLengthWithoutLifts)
{
	const TPair<float, UClass*> Cases[] = {
		{ 20000.f, AKRConveyorChainActor::StaticClass() },
		{ 20001.f, AKRConveyorChainActor_RepSizeMedium::StaticClass() },
		{ 50000.f, AKRConveyorChainActor_RepSizeMedium::StaticClass() },
		{ 50001.f, AKRConveyorChainActor_RepSizeLarge::StaticClass() },
		{ 100000.f, AKRConveyorChainActor_RepSizeLarge::StaticClass() },
		{ 300000.f, AKRConveyorChainActor_RepSizeHuge::StaticClass() },
		{ 300001.f, AKRConveyorChainActor_RepSizeNoCull::StaticClass() },
	};
	for (const TPair<float, UClass*>& Case : Cases)
	{
		// The first belt is 200 short of the case's length, and the plain belt at the end makes up
		// for it. The lift's 4000 must not count, or 20000 would already land in the medium class.
		// Each limit still belongs to the smaller class.
		ABeltProbe* Belt = SpawnBelt(nullptr, nullptr, [&Case](ABeltProbe& New) { New.SetShape(Case.Key - 200.f, false); });
		SpawnBelt(SpawnBelt(Belt, nullptr, [](ABeltProbe& New) { New.SetShape(4000.f, true); }));
		RunSubStep();
		const AKRConveyorChainActor* Chain = Belt->GetConveyorChainActor();
		EXPECT_EQ(Chain->GetClass(), Case.Value) << Case.Key;
		// The belts are turned by 90 degrees, but the chain takes over just their location.
		EXPECT_TRUE(Chain->GetActorTransform().Equals(FTransform(Belt->GetActorLocation())));
	}
}

TEST_F(ConveyorRuns, KeepALoadedChainAndTickItInPlaceOfTheirBelts)
{
	AChainProbe* Chain = (*World)->SpawnActorDeferred<AChainProbe>(AChainProbe::StaticClass(), FTransform::Identity);
	const auto WithChain = [Chain](ABeltProbe& Belt) { Belt.SetConveyorChainActor(Chain); };
	ABeltProbe* First = SpawnBelt(nullptr, nullptr, WithChain);
	ABeltProbe* Last = SpawnBelt(nullptr, nullptr, WithChain);
	// The middle belt joins two runs that name the same chain, which has to survive the merger.
	ABeltProbe* Middle = SpawnBelt(First, Last, WithChain);
	for (const bool bGrouped : { true, false })
	{
		// One sub-step runs under each rule, and the chain has to be ticked in both.
		SetVariable(TEXT("t.UseGroupedParallelConveyorsTick"), bGrouped);
		RunSubStep();
	}
	ExpectRun({ First, Middle, Last });
	EXPECT_EQ(Middle->GetConveyorChainActor(), Chain);
	EXPECT_EQ(Chain->NumTicks, 2);
	EXPECT_EQ(Middle->NumTicks, 0);
}

TEST_F(ConveyorRuns, TickAfterTheBuildingsAndDownstreamFirst)
{
	ABeltProbe* Upstream = SpawnBelt(nullptr);
	ABeltProbe* Downstream = SpawnBelt(Upstream);
	ATickProbe* Machine = SpawnProbe();
	GoWithoutChains();
	TArray<const AActor*> Log;
	// The spawns came in exactly the reverse of the expected order, so ticking by age would fail
	// here.
	Upstream->TickLog = Downstream->TickLog = Machine->TickLog = &Log;
	RunSubStep();
	EXPECT_TRUE(Log == TArray<const AActor*>({ Machine, Downstream, Upstream }));
}

TEST_F(ConveyorRuns, LeaveOutAStalledBeltOnlyIfItMaySkipAndHoldsItems)
{
	for (int32 Bits = 0; Bits < 8; ++Bits)
	{
		ABeltProbe* Belt = SpawnBelt(nullptr);
		// The new belt still has a chain during the sub-step in here, so its own counter is at
		// zero when the measured one begins.
		GoWithoutChains();
		Belt->SetStall(Bits & 1, Bits & 2, Bits & 4);
		RunSubStep();
		// Only 7, with all three flags set, leaves the belt out, and the belt then has to know how
		// much time it missed.
		EXPECT_EQ(Belt->NumTicks, Bits == 7 ? 0 : 1) << Bits;
		EXPECT_EQ(Belt->GetTimeLeftOut(), Bits == 7 ? SubStep : 0.f) << Bits;
		Belt->SetStall(false, true, false);
	}
}

TEST_F(ConveyorRuns, KnowTheirSharedSourceForAsLongAsItIsLinked)
{
	ABeltProbe* Belt = SpawnBelt(nullptr);
	const FConveyorTickGroup* Run = Subsystem().FindConveyorGroup(Belt);
	ATickProbe* Source = SpawnProbe();
	LinkBuildings(Source, Belt);
	EXPECT_EQ(Run->SharedBuildable, Source);
	Source->Destroy();
	EXPECT_EQ(Run->SharedBuildable, nullptr);

	ATickProbe* SingleOutput = SpawnProbe();
	// Without a second output no other belt can compete for the items, so the run need not be tied
	// to this source.
	GetOutput(SingleOutput, 1)->DestroyComponent();
	LinkBuildings(SingleOutput, Belt);
	EXPECT_EQ(Run->SharedBuildable, nullptr);
}

TEST_F(ConveyorRuns, WithOneSourceTickOnOneWorkerUnderEveryRule)
{
	// The two belts of a source lie far apart in the list of runs and write to one log; on two workers they would race for it.
	constexpr int32 NumSources = 150;
	TArray<const AActor*> Logs[NumSources];
	TArray<const AActor*> Expected[NumSources];
	TArray<ATickProbe*> Sources;
	for (int32 Index = 0; Index < NumSources * 2; ++Index)
	{
		// The second half of the loop goes back down the list of sources: index 150 belongs to
		// source 149 and index 299 to source 0, whose two belts are thus 299 places apart.
		const int32 Source = Index < NumSources ? Sources.Add(SpawnProbe()) : NumSources * 2 - 1 - Index;
		Expected[Source].Add(SpawnBelt(Sources[Source], nullptr, [&](ABeltProbe& Belt) { Belt.TickLog = &Logs[Source]; }));
	}
	GoWithoutChains();

	const struct
	{
		// With 300 runs, the rules range from one group for everything to 400 groups, more than
		// there are runs.
		int32 Grouped, Balanced, NumGroups;
	} Rules[] = { { 1, 1, 100 }, { 1, 1, 7 }, { 1, 0, 7 }, { 0, 1, 7 }, { 1, 1, 1 }, { 1, 1, 400 } };
	for (const auto& Rule : Rules)
	{
		SetVariable(TEXT("t.UseGroupedParallelConveyorsTick"), Rule.Grouped);
		SetVariable(TEXT("t.UseParallelConveyorLoadBalancing"), Rule.Balanced);
		SetVariable(TEXT("t.ParallelTickGroupSize"), Rule.NumGroups);
		RunSubStep();
		for (int32 Source = 0; Source < NumSources; ++Source)
		{
			ASSERT_TRUE(Logs[Source] == Expected[Source]) << Rule.Grouped << " " << Rule.Balanced << " " << Rule.NumGroups;
			Logs[Source].Reset();
		}
	}
}

TEST_F(ConveyorRuns, WithOneSourceTickInTheOrderOfItsPorts)
{
	// When a source is short of items, the first belt to ask gets the next one. Building work further on must not change which belt that is.
	const ATickProbe* const Source = SpawnProbe();
	ABeltProbe* const First = SpawnBelt(Source);
	ABeltProbe* const Second = SpawnBelt(Source);
	ABeltProbe* const Middle = SpawnBelt(First);
	SpawnBelt(Middle);
	// This splits the run of First when that of Second already exists, so the order of the runs
	// need no longer match that of the ports.
	Middle->Destroy();
	GoWithoutChains();
	TArray<const AActor*> Log;
	First->TickLog = Second->TickLog = &Log;
	RunSubStep();
	EXPECT_TRUE(Log == TArray<const AActor*>({ First, Second }));
}

TEST_F(ConveyorRuns, GiveTheSameResultOnOneThreadAndOnAllWhileFactoriesComeAndGo)
{
	// The buildings notice the order in which their belts ask for items.
	const auto Play = [this](bool bParallel)
	{
		World = &Open();
		SetVariable(TEXT("t.UseParallelTick"), bParallel);
		// Both plays use the same seed and so make the same changes, which leaves the threading
		// and the rules as the differences.
		FRandomStream Random(SeedOf(5));
		for (int32 Change = 1; Change <= 1500 && !HasFailure(); ++Change)
		{
			BuildOrDismantleSomething(Random);
			if (Change % 100 == 0)
			{
				// Other rules deal all runs to the workers anew.
				SetVariable(TEXT("t.UseGroupedParallelConveyorsTick"), !bParallel || Change % 400 != 0);
				SetVariable(TEXT("t.UseParallelConveyorLoadBalancing"), !bParallel || Change % 700 != 0);
				// The parallel play moves between 1 and 17 groups, for example 1 + 100 % 17 = 16
				// at change 100, while the other one stays at 100.
				SetVariable(TEXT("t.ParallelTickGroupSize"), bParallel ? 1 + Change % 17 : 100);
			}
			if (Change % 500 == 0)
			{
				// The restart replaces the world, so no pointer to a building may be kept from one
				// change to the next.
				World = &Restart(*World);
			}
			if (Change % 3 == 0)
			{
				RunSubStep();
				EXPECT_TRUE(NetworksMatchConnections(*World)) << "change " << Change;
			}
		}
		TArray<uint32> Numbers;
		for (const ATickProbe* const Machine : TActorRange<ATickProbe>(*World))
		{
			Numbers.Add(Machine->Number);
		}
		CloseWorld(*World);
		return Numbers;
	};
	EXPECT_TRUE(Play(false) == Play(true));
}

TEST_F(ConveyorRuns, FillTheGapsThatDismantledRunsLeaveToTheWorkers)
{
	constexpr int32 NumLists = 5, NumPerList = 20;
	SetVariable(TEXT("t.ParallelTickGroupSize"), NumLists);
	// The sub-step puts the new number of lists in force before the first belt arrives.
	RunSubStep();
	const auto SpawnBelts = [this](int32 Num)
	{
		while (Num-- > 0)
		{
			SpawnBelt(nullptr);
		}
		RunSubStep();
	};
	const auto ExpectEvenLists = [&]
	{
		for (const TArray<FConveyorTickGroup*>& List : Subsystem().GetConveyorWorkerLists())
		{
			EXPECT_EQ(List.Num(), NumPerList);
		}
	};
	SpawnBelts(NumLists * NumPerList);
	ExpectEvenLists();
	for (const int32 List : { 1, 3 })
	{
		// The loop goes over a copy, because destroying a belt takes its run out of the list.
		for (const FConveyorTickGroup* const Run : TArray<FConveyorTickGroup*>(Subsystem().GetConveyorWorkerLists()[List]))
		{
			Run->Conveyors[0]->Destroy();
		}
	}
	// The 40 new runs must fill the two emptied lists. Dealt out evenly, 8 to each, they would
	// leave 28, 8, 28, 8 and 28.
	SpawnBelts(2 * NumPerList);
	ExpectEvenLists();
}

TEST_F(ConveyorRuns, DoNotExistOnAClient)
{
	FTestWorld& Client = OpenClient(*World);
	const ABeltProbe* Belt = SpawnBelt(nullptr, nullptr,
		[](ABeltProbe& New)
		{
			// Relevance at any distance and no dormancy let the belt reach the client, where it
			// must be counted as a building but form no run.
			New.bAlwaysRelevant = true;
			New.NetDormancy = DORM_Awake;
		});
	ASSERT_TRUE(AdvanceUntil([&] { return FindBuildingAt(Client, Belt->GetActorLocation()) != nullptr; }, 5.0));
	EXPECT_EQ(AKRBuildableSubsystem::Get(Client.Get())->GetBuildableCount(ABeltProbe::StaticClass()), 1);
	EXPECT_TRUE(AKRBuildableSubsystem::Get(Client.Get())->GetConveyorGroups().IsEmpty());
}
