/*
 * Checks the preview a player holds before placing a blueprint: its bounds, its meshes and its
 * custom visualizers. The tests share one path: buildings are put into the yard, the yard is saved
 * as a blueprint, Hold turns that into a hologram, and GetMeshes picks out the meshes to compare.
 * The bounds test edits the defaults of a building class, which are shared state, so it puts them
 * back at its end.
 */
#include "DraftingFixture.h"
#include "Hologram/HologramHelpers.h"
#include "Lifts.h"
#include "Lightweights.h"

namespace
{
	class Preview : public FPreviewFixture
	{
	public:
		/** Returns the meshes that look like buildings. */
		static TArray<UStaticMeshComponent*> GetMeshes(const AKRBlueprintHologram* Hologram)
		{
			// Meshes attached directly to the root are left out even if they carry the tag, so
			// only those hanging deeper in the hologram count as parts of a building.
			return TArray<UStaticMeshComponent*>(TInlineComponentArray<UStaticMeshComponent*>(Hologram))
				.FilterByPredicate([Hologram](const UStaticMeshComponent* Mesh)
					{ return Mesh->ComponentHasTag(AKRHologram::HOLOGRAM_MESH_TAG) && Mesh->GetAttachParent() != Hologram->GetRootComponent(); });
		}
	};
}

TEST_F(Preview, TheBoundsLieOnAGridAroundTheMiddleOfTheBuildings)
{
	PutInside(Yard, TEXT("Machines/Build_Corncrib"), TEXT("Machines/Recipe_Corncrib"));
	UKRBlueprintDescriptor* const Blueprint = SaveYard(TEXT("Crib"));
	AKRBuildable* const Defaults = LoadContentClass(TEXT("Machines/Build_Corncrib"))->GetDefaultObject<AKRBuildable>();
	// The original clearance is copied before the loop overwrites it, since the last lines restore
	// it from here.
	TArray<FKRClearanceData> OwnClearance;
	IKRClearanceInterface::Execute_GetClearanceData(Defaults, OwnClearance);

	struct FCase
	{
		double HalfSize, Middle, SnappedHalfSize, SnappedMiddle;
	};
	// The expected middle goes to the nearest multiple of 100, with halves going up: 49.9 gives 0,
	// 50 gives 100, -50 gives 0 and -50.1 gives -100. The pairs 50 and 50.1, and 130 and 130.1,
	// sit on either side of a change in the expected half size.
	const FCase Cases[] = { { 10, 0, 50, 0 }, { 50, 49.9, 50, 0 }, { 50.1, 50, 100, 100 }, { 130, -50, 100, 0 }, { 130.1, -50.1, 200, -100 } };
	for (const FCase& Case : Cases)
	{
		FKRClearanceData Clearance;
		Clearance.ClearanceBox = FBox(FVector(Case.Middle - Case.HalfSize, -300, -20), FVector(Case.Middle + Case.HalfSize, 300, 230));
		Defaults->ResetClearanceData();
		Defaults->AddClearanceData(Clearance);
		const AKRBlueprintHologram* const Hologram = Hold(Blueprint);
		// Only X is expected to snap. Y keeps its 300 to each side, and the bottom at -20 is
		// raised to 0.
		EXPECT_EQ(Hologram->GetBlueprintBounds(), FBox(FVector(-Case.SnappedHalfSize, -300, 0), FVector(Case.SnappedHalfSize, 300, 230))) << Case.HalfSize;

		TArray<const FKRClearanceData*> Boxes;
		Hologram->GetClearanceData(Boxes);
		ASSERT_EQ(Boxes.Num(), 1);
		// The box keeps its offset from the grid. With a middle of 50 snapped to 100, its centre
		// lies at -50, while the meshes move by the full -100.
		EXPECT_NEAR(Boxes[0]->GetTransformedClearanceBox().GetCenter().X, Case.Middle - Case.SnappedMiddle, 0.01);
		for (const UStaticMeshComponent* const Mesh : GetMeshes(Hologram))
		{
			EXPECT_NEAR(Mesh->GetComponentLocation().X - Hologram->GetActorLocation().X, -Case.SnappedMiddle, 0.01);
		}
	}
	Defaults->ResetClearanceData();
	Defaults->AddClearanceData(OwnClearance);
}

TEST_F(Preview, FollowsABlueprintThatIsSavedAgain)
{
	PutInside(Yard, TEXT("Machines/Build_Corncrib"), TEXT("Machines/Recipe_Corncrib"));
	UKRBlueprintDescriptor* const Blueprint = SaveYard(TEXT("Crib"));
	const AKRBlueprintHologram* const Hologram = Hold(Blueprint);
	const int32 OldNumMeshes = GetMeshes(Hologram).Num();
	PutInside(Yard, TEXT("Machines/Build_Granary"), TEXT("Machines/Recipe_Granary"));
	SaveYard(TEXT("Crib"));

	// The first hologram is read before Hold is called again. Its values must come from following
	// the second save, not from being picked up anew.
	const FBox Bounds = Hologram->GetBlueprintBounds();
	const int32 NumMeshes = GetMeshes(Hologram).Num();
	EXPECT_GT(NumMeshes, OldNumMeshes);
	const AKRBlueprintHologram* const Fresh = Hold(Blueprint);
	EXPECT_EQ(NumMeshes, GetMeshes(Fresh).Num());
	EXPECT_EQ(Bounds, Fresh->GetBlueprintBounds());
}

TEST_F(Preview, ALiftIsCutIntoPieces)
{
	// A lift of 1000 has gaps of 150, 200, 200, 200 and 250 between its pieces. One whose top lies
	// 150 below its bottom has a single piece.
	const std::pair<float, std::vector<double>> Cases[] = { { 1000.f, { 0, 150, 350, 550, 750, 1000 } }, { -150.f, { 0 } } };
	for (const auto& [Height, Expected] : Cases)
	{
		AKRBuildable* const Lift = PutInside(Yard, FastLift, TEXT("Conveyors/Recipe_LiftSteel"),
			[Height](AKRBuildable& New) { CastChecked<AKRBuildableConveyorLift>(&New)->SetTopTransform(FTransform(FVector(0, 0, Height))); });
		std::vector<double> Heights;
		for (const UStaticMeshComponent* const Mesh : GetMeshes(Hold(SaveYard(TEXT("Lift")))))
		{
			Heights.push_back(FMath::RoundToDouble(Mesh->GetComponentLocation().Z - Gun->GetHologram()->GetActorLocation().Z));
		}
		// The vectors are compared in order, so the pieces must also come from bottom to top.
		EXPECT_EQ(Heights, Expected);
		// Without this, the next case would save both lifts.
		IKRDismantleInterface::Execute_Dismantle(Lift);
	}
}

TEST_F(Preview, AVisualizerReplacesTheMeshesOfItsClassAndOfSubclasses)
{
	PutInside(Yard, TEXT("Machines/Build_Corncrib"), TEXT("Machines/Recipe_Corncrib"));
	UKRBlueprintDescriptor* const Blueprint = SaveYard(TEXT("Crib"));
	int32 NumCalls = 0;
	const auto Visualizer = FBuildableVisualizer::CreateLambda(
		[&](AKRBlueprintHologram* Hologram, AKRBuildable* Building, USceneComponent* Parent)
		{
			++NumCalls;
			EXPECT_TRUE(Building->IsA<AKRBuildableStorage>());
			EXPECT_EQ(Parent->GetOwner(), Hologram);
		});
	// A visualizer for the base of all buildings is expected to be ignored: the crib keeps its
	// meshes and the callback isn't run.
	AKRBlueprintHologram::RegisterCustomBuildableVisualization(AKRBuildable::StaticClass(), Visualizer);
	EXPECT_FALSE(GetMeshes(Hold(Blueprint)).IsEmpty());
	EXPECT_EQ(NumCalls, 0);
	AKRBlueprintHologram::RegisterCustomBuildableVisualization(AKRBuildableStorage::StaticClass(), Visualizer);
	EXPECT_TRUE(GetMeshes(Hold(Blueprint)).IsEmpty());
	EXPECT_EQ(NumCalls, 1);
	// Registering an unbound delegate for the same class takes the visualizer away again, and the
	// usual meshes return.
	AKRBlueprintHologram::RegisterCustomBuildableVisualization(AKRBuildableStorage::StaticClass(), FBuildableVisualizer());
	EXPECT_FALSE(GetMeshes(Hold(Blueprint)).IsEmpty());
}
