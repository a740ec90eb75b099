/*
 * Checks how train platforms join a station in a row, on the client who aims them and on the
 * server that builds them. A test aims a hologram through the fixture, has the placement built,
 * and then reads the result from the server's actors. Rows are walked from connection to
 * connection, so a test that counts platforms also proves their links. Platforms are built outward
 * from the station, because each one needs the free end of its neighbour.
 */
#include "FindActor.h"
#include "PlatformRow.h"
#include "PowerGrid.h"
#include "RailBuilders.h"
#include "Railroad/KRTrainPlatformConnection.h"

namespace
{
	constexpr const TCHAR* HaltRecipe = TEXT("Railroad/Recipe_Halt");
	constexpr const TCHAR* QuayRecipe = TEXT("Railroad/Recipe_Quay");
	constexpr const TCHAR* GangwayRecipe = TEXT("Railroad/Recipe_Gangway");

	class Platforms : public FRailBuilders
	{
	public:
		Platforms() { Unlock({ HaltRecipe, QuayRecipe, TEXT("Railroad/Recipe_Spout"), GangwayRecipe }); }

		// Returns the reasons the client's hologram gives against the placement. It only aims;
		// Build or Send must follow while the hologram still stands there.
		FString Aim(const TCHAR* Recipe, const FVector& Target, int32 NumScrolls = 0)
		{
			Ada.Restock();
			Ada.Gun->Hold(Recipe);
			Ada.Gun->AimAt(Target, Target + FVector(0, 300, 900));
			for (int32 Scroll = 0; Scroll < NumScrolls; ++Scroll)
			{
				Ada.GetHologram()->Scroll(1);
				// Scrolling alone does not place the hologram anew, so each step is followed by
				// the same aim before the reasons are read.
				Ada.Gun->AimAt(Target, Target + FVector(0, 300, 900));
			}
			return ReasonsOf(Ada.GetHologram());
		}

		/** Returns the platforms of a row as an observer would list them who starts at the station. */
		static TArray<AKRBuildableTrainPlatform*> ListRow(const AKRBuildableRailroadStation* Station)
		{
			TArray<AKRBuildableTrainPlatform*> Row;
			const UKRTrainPlatformConnection* Exit = Station->GetStationOutputConnection();
			// The walk ends at the first exit without a partner. The station itself is not in the
			// list, so a lone station yields an empty row.
			while (UKRTrainPlatformConnection* const Entry = Exit->GetConnectedTo())
			{
				// Links must be mutual: a one-sided one would let the walk go on, but fail here.
				EXPECT_EQ(Entry->GetConnectedTo(), Exit);
				EXPECT_TRUE(IsNear(Entry->GetComponentLocation(), Exit->GetComponentLocation()));
				Row.Add(Entry->GetPlatformOwner());
				Exit = Row.Last()->GetConnectionInOppositeDirection(Entry);
			}
			return Row;
		}
	};
}

TEST_F(Platforms, LineUpWithTheStationAndJoinTheirTracks)
{
	EXPECT_EQ(Aim(HaltRecipe, Site), TEXT(""));
	EXPECT_EQ(PlatesFor(Ada.GetHologram()), 20 + 4);
	auto* const Station = Build<AKRBuildableRailroadStation>();
	ASSERT_TRUE(Station->GetRailroadTrack());
	EXPECT_TRUE(Station->GetRailroadTrack()->IsOwnedByPlatform());

	// Each stands beside the last one, whose deck it is aimed at. Decks lie to the right, and are shorter than the station.
	const struct
	{
		const TCHAR* Recipe;
		FVector Target;
		int32 NumScrolls;
		// Expected centre along X from the site. The station reaches 800 back and a platform is
		// 1400 long, so the first centre is -(800 + 700) = -1500, and each further one lies 1400
		// behind.
		double Place;
		bool bReversed;
	} Cases[] = {
		{ QuayRecipe, { -600, 600, 1200 }, 0, -1500, false },
		{ QuayRecipe, { -2000, 600, 100 }, 1, -2900, true },
		{ GangwayRecipe, { -3400, -600, 100 }, 0, -4300, true },
		{ GangwayRecipe, { -4800, -600, 100 }, 1, -5700, false },
	};
	// The order of the cases matters: the second target at -2000 lies on the first platform, which
	// spans -2200 to -800.
	for (const auto& Case : Cases)
	{
		// The index comes from the element's address, so Case must stay a reference.
		SCOPED_TRACE(&Case - Cases);
		EXPECT_EQ(Aim(Case.Recipe, Site + Case.Target, Case.NumScrolls), TEXT(""));
		const auto* const Platform = Build<AKRBuildableTrainPlatform>();
		EXPECT_TRUE(IsNear(Platform->GetActorLocation(), Site + FVector(Case.Place, 0, 0)));
		EXPECT_EQ(Platform->IsOrientationReversed(), Case.bReversed);
	}

	// Looks up the station in the given world, because the same checks run again on the actors
	// loaded after the restart.
	const auto ExpectRow = [](UWorld* World)
	{
		const auto* const First = FindActor<AKRBuildableRailroadStation>(World);
		EXPECT_EQ(ListRow(First).Num(), 4);
		float Moved = 0.f;
		FRailroadTrackPosition Train = First->GetTrackPosition();
		// The distance is the whole row, 1600 + 4 * 1400 = 7200, which can only be covered if all
		// five tracks are joined.
		EXPECT_TRUE(AKRRailroadSubsystem::MoveTrackPosition(Train, -1600.f - 4 * 1400.f, Moved, 0.f));
		for (const AKRBuildableTrainPlatform* const Platform : ListRow(First))
		{
			EXPECT_EQ(Platform->GetTrackGraphID(), First->GetTrackGraphID());
			EXPECT_TRUE(GetSocket(const_cast<AKRBuildableTrainPlatform*>(Platform))->HasHiddenConnection(First->GetRailroadTrack()->GetThirdRail()));
		}
	};
	ExpectRow(Server);
	FTestWorld& Loaded = Restart(Server);
	Tick();
	ExpectRow(Loaded);
}

TEST_F(Platforms, JoinATrackThatClimbsAndTurnsFromTheirEnd)
{
	const FVector End = Site + FVector(800, 0, 0);
	const AKRBuildableRailroadTrack* const Line = LayTrack(Server, End, End + FRotator(12, 15, 0).Vector() * 3000);
	// The client needs the line before she aims, or her hologram would have nothing to join.
	Replicate();
	EXPECT_EQ(Aim(HaltRecipe, Site), TEXT(""));
	const AKRBuildableRailroadTrack* const Track = Build<AKRBuildableRailroadStation>()->GetRailroadTrack();
	ASSERT_TRUE(Line->GetConnection(0)->IsConnected());
	EXPECT_EQ(Line->GetConnection(0)->GetConnection(0)->GetTrack(), Track);
	// Joined ends face each other, so their forward vectors are opposite. A level, straight end
	// against a line that climbs 12 and turns 15 degrees would reach only about -0.945, so the
	// station's track must bend to meet it.
	EXPECT_LT(Line->GetConnection(0)->GetConnection(0)->GetForwardVector() | Line->GetConnection(0)->GetForwardVector(), -0.999);
}

TEST_F(Platforms, ThatNeedANeighbourFindItWhereTheServerBuildsThem)
{
	EXPECT_EQ(Aim(GangwayRecipe, Site), TEXT("MustAttachToTrainPlatform"));
	EXPECT_EQ(Ada.Send(), TEXT("MustAttachToTrainPlatform"));

	Aim(HaltRecipe, Site);
	const auto* const Station = Build<AKRBuildableRailroadStation>();
	EXPECT_EQ(Aim(GangwayRecipe, Site + FVector(-1400, 0, 0)), TEXT("")) << "A platform near the free end snaps to it.";
	EXPECT_EQ(Ada.Send(), TEXT(""));
	const FVector Place = Ada.GetHologram()->GetActorLocation();
	EXPECT_TRUE(IsNear(Place, Site + FVector(-1500, 0, 0)));

	// A forged message names the same neighbour, but a place to which its track would not reach.
	Ada.GetHologram()->SetActorLocation(Place - FVector(100, 0, 0));
	EXPECT_EQ(Ada.Send(), TEXT("MustAttachToTrainPlatform"));
	// Build needs a valid placement, so the snapped place is restored first.
	Ada.GetHologram()->SetActorLocation(Place);
	Build<AKRBuildableTrainPlatform>();
	EXPECT_EQ(ListRow(Station).Num(), 1);

	// A track continues the free end of the row, and leaves it no room for a further platform.
	const FVector End = Site + FVector(-2200, 0, 0);
	const AKRBuildableRailroadTrack* const Line = BuildTrack(End, End - FVector(5000, 0, 0));
	EXPECT_TRUE(Line->GetConnection(0)->IsConnected());
	// Other reasons may be reported as well, so the text is searched rather than compared.
	EXPECT_TRUE(Aim(GangwayRecipe, Site + FVector(-1500, 600, 100)).Contains(TEXT("MustAttachToTrainPlatform")));
}
