/*
 * Checks railroad parts in blueprints: the shape and switch state of a turned copy, the recipes a
 * player needs, and the refund for the track of a station. The first test saves a junction around
 * its switch, places it turned, once as a preview and once for real, and compares the copy with
 * the positions that the transform gives.
 */
#include "BlueprintFixture.h"
#include "Buildables/KRDismantleRefund.h"
#include "PlatformRow.h"
#include "Progression/KRRecipeManager.h"
#include "Tracks.h"

namespace
{
	class BlueprintTracks : public FBlueprintFixture
	{
	public:
		FTestWorld& World = Open();
	};
}

TEST_F(BlueprintTracks, ATurnedCopyKeepsItsCurvesJointsAndSwitches)
{
	const FVector Site(10000, 0, 0);
	const double Sides[] = { -2000.0, 0.0, 2000.0 };
	AKRBuildableRailroadTrack* const Trunk = LayTrack(World, Site - FVector(3000, 0, 0), Site);
	TArray<AKRBuildable*> Buildings = { Trunk };
	for (const double Side : Sides)
	{
		// All three start where the trunk ends, which makes that end a switch with the ways 0, 1
		// and 2 in the order of Sides.
		Buildings.Add(LayCurve(World, Site, FVector(1, 0, 0), Site + FVector(5000, Side, 300), FVector(1, 0, 0)));
	}
	Tick();
	Trunk->GetConnection(1)->SetSwitchPosition(2);
	Buildings.Add(PlaceLever(Trunk->GetConnection(1)));
	ASSERT_TRUE(Save(World, TEXT("Junction"), Buildings, FTransform(Site)));

	const FTransform Turned(FRotator(0, 90, 0), FVector(-10000, 0, 0));
	for (const bool bPreview : { true, false })
	{
		SCOPED_TRACE(bPreview);
		const TArray<AKRBuildable*> Copy = Place(World, TEXT("Junction"), Turned, bPreview);
		ASSERT_EQ(Copy.Num(), 5);
		Tick();
		Tick();
		// The copies come in the order of Buildings: the trunk, three curves, the lever.
		const UKRRailroadTrackConnectionComponent* const Switch = CastChecked<AKRBuildableRailroadTrack>(Copy[0])->GetConnection(1);
		ASSERT_EQ(Switch->GetNumConnections(), 3);
		EXPECT_EQ(Switch->GetSwitchPosition(), 2);
		EXPECT_EQ(CastChecked<AKRBuildableRailroadSwitchControl>(Copy[4])->GetControlledConnection(), Switch);
		for (int32 Index = 0; Index < 3; ++Index)
		{
			const FVector End = Switch->GetConnection(Index)->GetOpposite()->GetComponentLocation();
			// For example, the end at (5000, 2000, 300) turns by 90 degrees to (-2000, 5000, 300)
			// and so lies at (-12000, 5000, 300).
			EXPECT_TRUE(End.Equals(Turned.TransformPosition(FVector(5000, Sides[Index], 300)), 1.0)) << Index;
			// The turn must be in the points of the curve, as the actor itself stays unrotated.
			EXPECT_TRUE(Copy[1 + Index]->GetActorRotation().IsNearlyZero());
		}
	}
}

TEST_F(BlueprintTracks, WhoCanBuildTracksCanPlaceASwitch)
{
	UClass* const Track = LoadContentClass(TEXT("Railroad/Recipe_Track"));
	FBlueprintHeader Header;
	Header.Recipes = { Track, LoadContentClass(TEXT("Railroad/Recipe_PointsLever")) };
	EXPECT_FALSE(BlueprintsOf(World).AreRecipeRequirementsMetForBlueprint(Header));
	AKRRecipeManager::Get(World.Get())->AddAvailableRecipe(Track);
	// The recipe of the lever has not been made available; that of the track alone suffices.
	EXPECT_TRUE(BlueprintsOf(World).AreRecipeRequirementsMetForBlueprint(Header));
}

TEST_F(BlueprintTracks, TheTrackOfAStationIsPartOfThePrice)
{
	const auto CountPlates = [](const TArray<AKRBuildable*>& Buildings)
	{
		int32 Num = 0;
		for (const FInventoryStack& Stack : KRDismantleRefund::GetRefundOfGroup(Buildings, false))
		{
			Num += Stack.Item.ItemClass == LoadContentClass(TEXT("Items/Desc_TinPlate")) ? Stack.NumItems : 0;
		}
		return Num;
	};
	AKRBuildableRailroadStation* const Station = PlaceRow(World, FVector(0, 3000, 0), FVector(1, 0, 0), TEXT("S")).Station;
	AKRBuildableRailroadTrack* const Track = Station->GetRailroadTrack();
	Track->SetBuiltWithRecipe(LoadContentClass(TEXT("Railroad/Recipe_Track")));
	EXPECT_EQ(CountPlates({ Track }), 0) << "It does not fall without the station.";
	EXPECT_GT(CountPlates({ Station, Track }), CountPlates({ Station }));
}
