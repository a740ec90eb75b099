/*
 * Plays a seeded random game for two players over a bad connection and then checks that nothing
 * was lost or gained. In each round both pick a tool to suit what their own client shows on a
 * spot, aim there and fire together, and the server's state is added to a history. The history
 * proves that the run reached the interesting outcomes. At the end the first player dismantles
 * what still stands, and the goods must add up to what both were given.
 */
#include "Math/RandomStream.h"
#include "OneCore.h"
#include "SeedOf.h"
#include "YardFixture.h"

namespace
{
	/** Two players build, replace, paint, exchange and dismantle on the same few spots, over a line that delays and loses packets. */
	class RandomRun : public FYardFixture, public testing::WithParamInterface<int32>
	{
	protected:
		static constexpr int32 NumSharedSpots = 4;

		/** Takes up a tool at random, which suits what the player sees on the spot more often than not. Returns how long he must hold fire. */
		double TakeRandomTool(const FWorker& Worker, int32 SpotIndex)
		{
			const FString Seen = Describe(Worker.World, SpotIndex);
			// Of the ten rolls, 0 builds even on a taken spot, 1 and 2 dismantle, 3 to 5 exchange
			// a mast or change a material, and 6 to 9 paint.
			const int32 Roll = Random.RandRange(0, 9);
			if (Seen.IsEmpty() || Roll == 0)
			{
				Worker.Gun().GotoBuildState(LoadContentClass(Pick({ TEXT("Architecture/Recipe_AdobePlinth"), TEXT("Architecture/Recipe_TinPlinth"),
					TEXT("Architecture/Recipe_AdobeBollard"), TEXT("Architecture/Recipe_TinBollard"), TEXT("Power/Recipe_Mast"), TEXT("Power/Recipe_Mast") })));
			}
			else if (Roll <= 2)
			{
				Worker.Gun().GotoDismantleState();
				// The button must stay down longer than the gun's delay, or nothing would be
				// dismantled.
				return Worker.Dismantler().mActionDelay + 0.1;
			}
			else if (Roll <= 5 && Seen.Contains(TEXT("Mast")))
			{
				// "CrossMast" contains "Mast", so the longer name decides which of the two
				// replaces the other.
				Worker.Gun().GotoBuildState(LoadContentClass(Seen.Contains(TEXT("CrossMast")) ? TEXT("Power/Recipe_Mast") : TEXT("Power/Recipe_CrossMast")));
			}
			else
			{
				const TCHAR* const Name = Roll <= 5 ? Pick({ TEXT("Material_Tin"), TEXT("Material_Adobe") }) : PickPaintFor(Seen);
				Worker.Gun().GotoPaintState(Look(FString(TEXT("Recipe_")) + Name), true);
				Worker.Gun().Scroll(Random.RandRange(-1, 1));
				return Random.FRandRange(0.05f, 0.4f);
			}
			return DefaultStep;
		}

		/** Only plinths take patterns, so an even choice among the paints would hardly ever apply one. */
		const TCHAR* PickPaintFor(const FString& Seen)
		{
			if (Seen.Contains(TEXT("Plinth")) && !Seen.Contains(TEXT("Pattern")) && Random.RandRange(0, 1) == 0)
			{
				return TEXT("Pattern_Chevrons");
			}
			return Pick({ TEXT("Finish_Tinned"), TEXT("Swatch_Slot3"), TEXT("Swatch_Custom"), TEXT("Pattern_Chevrons"), TEXT("Pattern_None") });
		}

		/** Returns the places of all buildings on the server. */
		TArray<FVector> FindStandingBuildings() const
		{
			TArray<FVector> Places;
			for (TActorIterator<AKRBuildable> It(*Server); It; ++It)
			{
				if (!It->GetIsLightweightTemporary() && !It->GetIsDismantled())
				{
					Places.Add(It->GetActorLocation());
				}
			}
			// Lightweight buildings are kept as instance data and not as actors, so the actor loop
			// above does not meet them.
			for (const auto& Entry : LightweightsOf(*Server).GetAllRuntimeInstanceData())
			{
				for (const FRuntimeBuildableInstanceData& Lightweight : Entry.Value)
				{
					if (Lightweight.IsValid())
					{
						Places.Add(Lightweight.Transform.GetLocation());
					}
				}
			}
			return Places;
		}

		const TCHAR* Pick(const TArray<const TCHAR*>& Names) { return Names[Random.RandRange(0, Names.Num() - 1)]; }

		// The test parameter seeds both this stream and the packet loss.
		FRandomStream Random{ SeedOf(GetParam()) };
	};
}

TEST_P(RandomRun, DismantlingEverythingGivesBackTheStartingItems)
{
	const FGoods Start = { 100, 100 };
	const TArray<FWorker*> Crew = { &Hire(), &Hire(TEXT("Bob")) };
	for (const FWorker* const Worker : Crew)
	{
		Worker->Give(Start);
	}
	// Stays in force to the end of the test, so the final dismantling also runs over the bad line.
	NetSockets::SetLocalConditions({ .Delay = 0.08, .Jitter = 0.05, .Loss = 0.1, .Duplicates = 0.02, .Seed = SeedOf(GetParam()) });

	FString History;
	for (int32 Round = 0; Round < 150; ++Round)
	{
		double Seconds = 0.0;
		for (const FWorker* const Worker : Crew)
		{
			const int32 SpotIndex = 3 * Random.RandRange(0, NumSharedSpots - 1);
			// Both hold fire equally long, so the longer of the two times counts: a painter's 0.2
			// seconds give way to a dismantler's delay.
			Seconds = FMath::Max(Seconds, TakeRandomTool(*Worker, SpotIndex));
			LookAt(*Worker, Spot(SpotIndex) + FVector(0, 0, Describe(Worker->World, SpotIndex).IsEmpty() ? 0 : 50));
		}
		// The second player's button is already down while Fire works the first player's, which
		// makes them act at the same time.
		Crew[1]->Keys.Press(EKeys::LeftMouseButton);
		Fire(*Crew[0], Seconds);
		Crew[1]->Keys.Release(EKeys::LeftMouseButton);
		Tick();
		for (int32 Index = 0; Index < NumSharedSpots; ++Index)
		{
			History += OnSpot(3 * Index) + TEXT("\n");
		}
	}
	// Without this check a run in which hardly anything got built would pass unnoticed.
	for (const TCHAR* const Outcome :
		{ TEXT("Plinth"), TEXT("Bollard"), TEXT("CrossMast"), TEXT("Finish_Tinned"), TEXT("Pattern_Chevrons"), TEXT("Material_") })
	{
		EXPECT_TRUE(History.Contains(Outcome)) << "The run never came to " << testing::PrintToString(FString(Outcome));
	}

	Advance(3.0);
	for (int32 Index = 0; Index < NumSpots; ++Index)
	{
		EXPECT_EQ(Describe(Crew[0]->World, Index).Len(), OnSpot(Index).Len()) << "The client and the server differ on spot " << Index;
	}

	Crew[0]->Gun().GotoDismantleState();
	for (int32 Try = 0; Try < 100 && !FindStandingBuildings().IsEmpty(); ++Try)
	{
		const TArray<FVector> Places = FindStandingBuildings();
		// The remainder moves the aim on through the list with each try, so one building that will
		// not go yet does not hold up the others.
		LookAt(*Crew[0], Places[Try % Places.Num()] + FVector(0, 0, 50));
		FireToDismantle(*Crew[0]);
	}
	Advance(2.0);
	EXPECT_EQ(FindStandingBuildings().Num(), 0);
	// Goods that did not fit into a pocket count too, as they lie in crates. The sum must be 200
	// of both kinds.
	EXPECT_EQ(Crew[0]->Carried() + Crew[1]->Carried() + InCrates(), Start + Start);
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomRun, testing::Values(1, 2, 3));
