/*
 * Checks where a held blueprint comes to rest when the player aims at a placed blueprint, a slab
 * or a wall, and whether it may stand near the edge of a designer. The fixture saves one building
 * as the blueprint that the tests hold. The first test runs a table of aims and expected places
 * for three turns of the target: it spawns the target, holds the blueprint, feeds a made-up hit to
 * one hologram frame and reads the transform back relative to the target. The other tests put a
 * neighbour in the way and aim across a designer's edge.
 */
#include "Buildables/KRBuildableFoundation.h"
#include "DraftingFixture.h"
#include "Hologram/KRHologramBuildModeDescriptor.h"
#include "HologramFrame.h"
#include "Lightweights.h"

namespace
{
	class Snapping : public FPreviewFixture
	{
	public:
		Snapping()
		{
			// The building stays in the yard after the save, so the designer test has to dismantle
			// it before it aims there.
			PutInside(Yard, TEXT("Machines/Build_Corncrib"), TEXT("Machines/Recipe_Corncrib"));
			Crib = SaveYard(TEXT("Crib"));
		}

		/** Puts up a target of the table: a building, or the frame of a placed blueprint that is 1200 long, 600 wide and 400 high. */
		AActor* PutTarget(const FString& Name, const FTransform& Transform)
		{
			if (Name != TEXT("Blueprint"))
			{
				return BuildLightweight(Server, Name, Transform).SpawnTemporaryBuildable();
			}
			// The spawn is deferred so that the blueprint, its box and its building are set before
			// FinishSpawning runs. The box is larger than the Crib's own, so an expected offset
			// shows both sizes.
			AKRBlueprintProxy* const Placed = Server->SpawnActorDeferred<AKRBlueprintProxy>(AKRBlueprintProxy::StaticClass(), Transform);
			Placed->SetBlueprint(Crib, FBox(FVector(-600, -300, 0), FVector(600, 300, 400)));
			Placed->AssignBuildables({ SpawnBuilding(Server, LoadContentClass(TEXT("Machines/Build_Smelter")), Transform) });
			Placed->FinishSpawning(Transform);
			return Placed;
		}

		/** The blueprint is 800 long, 400 wide and 300 high. */
		UKRBlueprintDescriptor* Crib = nullptr;
	};

	// Ground is the zero vector. No surface normal has that value, so it can mark the cases that
	// hit no target.
	const FVector Front(1, 0, 0), Right(0, 1, 0), Up(0, 0, 1), Ground(0, 0, 0);

	/** All places and angles are relative to the target. A hit without a normal lies on the ground beside it. */
	struct FSnapCase
	{
		const TCHAR* Target;
		FVector Aim;
		FVector Normal;
		// Beside the placed blueprint the centre lies at 600 + 400 = 1000 along X or 300 + 200 =
		// 500 along Y. Below the slab, whose underside is at -50, the origin lies at -50 - 300 =
		// -350.
		FVector Location;
		double Yaw = 0;
		// A scroll of 100 on the placed blueprint ends at a yaw of 90. The long side then lies
		// across, which gives 300 + 400 = 700 along Y.
		int32 Scroll = 0;
		bool bGuidelines = false;
	};

	// clang-format off
	const FSnapCase SnapCases[] = {
		{ TEXT("Blueprint"), { 100, 50, 400 }, Up, { 0, 0, 400 } },
		{ TEXT("Blueprint"), { 440, -140, 400 }, Up, { 0, 0, 400 } },
		{ TEXT("Blueprint"), { 460, 0, 400 }, Up, { 1000, 0, 0 } },
		{ TEXT("Blueprint"), { 0, -160, 400 }, Up, { 0, -500, 0 } },
		{ TEXT("Blueprint"), { 0, 160, 400 }, Up, { 0, 700, 0 }, 90, 100 },
		{ TEXT("Blueprint"), { 460, 0, 400 }, Up, { 0, 0, 400 }, 0, 0, true },
		{ TEXT("Blueprint"), { -600, 50, 290 }, -Front, { -1000, 0, 0 } },
		{ TEXT("Blueprint"), { -600, 50, 310 }, -Front, { 0, 0, 400 } },
		{ TEXT("Blueprint"), { -600, 50, 90 }, -Front, { 0, 0, -300 } },
		{ TEXT("Blueprint"), { -600, 50, 310 }, -Front, { -1000, 0, 0 }, 0, 0, true },
		{ TEXT("Blueprint"), { 100, 50, 0 }, -Up, { 0, 0, -300 } },

		{ TEXT("Blueprint"), { 620, 130, 0 }, Ground, { 1000, 100, 0 }, 0, 0, true },
		{ TEXT("Blueprint"), { 330, -320, 0 }, Ground, { 200, -500, 0 }, 0, 0, true },
		{ TEXT("Blueprint"), { 330, -320, 0 }, Ground, { 300, -700, 0 }, 90, 90, true },
		{ TEXT("Blueprint"), { 995, 20, 0 }, Ground, { 1000, 0, 0 }, 0, 0, true },
		{ TEXT("Blueprint"), { 1600, 20, 0 }, Ground, { 1600, 0, 0 }, 90, 90, true },

		{ TEXT("Slab"), { 130, 60, 50 }, Up, { 100, 100, 50 } },
		{ TEXT("Slab"), { 210, 30, 50 }, Up, { 800, 0, -50 } },
		{ TEXT("Slab"), { -130, -260, 50 }, Up, { -100, -800, -50 }, 90, 90 },
		{ TEXT("Slab"), { 210, 30, 50 }, Up, { 200, 0, 50 }, 0, 0, true },
		{ TEXT("Slab"), { 400, 130, 30 }, Front, { 800, 100, 50 } },
		{ TEXT("Slab"), { 400, 130, 30 }, Front, { 800, 100, -250 }, 0, 0, true },
		{ TEXT("Slab"), { 400, 130, -30 }, Front, { 800, 100, -50 }, 0, 0, true },
		{ TEXT("Slab"), { 130, 60, -50 }, -Up, { 100, 100, -350 } },

		{ TEXT("Wall"), { 25, 130, 230 }, Front, { 400, 100, 200 } },
		{ TEXT("Wall"), { -25, -160, 130 }, -Front, { -200, -200, 100 }, 90, 90 },
		{ TEXT("Wall"), { 25, 130, 230 }, Front, { 400, 100, 100 }, 0, 0, true },
		{ TEXT("Wall"), { 25, 130, 170 }, Front, { 400, 100, 0 }, 0, 0, true },
	};
	// clang-format on
}

TEST_F(Snapping, ABlueprintSnapsToEachKindOfTargetHoweverThatIsTurned)
{
	FVector Place = Site;
	for (const double Yaw : { 0.0, 30.0, -40.0 })
	{
		for (const FSnapCase& Case : SnapCases)
		{
			SCOPED_TRACE(
				TCHAR_TO_UTF8(*FString::Printf(TEXT("%s of %s with guidelines %d, turned by %f"), *Case.Aim.ToString(), Case.Target, Case.bGuidelines, Yaw)));
			// Place keeps rising through both loops, so a new target never stands where an earlier
			// one stood.
			AActor* const Target = PutTarget(Case.Target, FTransform(FRotator(0, Yaw, 0), Place += FVector(0, 0, 3000)));
			AKRBlueprintHologram* const Hologram = Hold(
				Crib, Case.Normal == Ground ? TEXT("Hologram/BuildMode_Default") : TEXT("Blueprints/BuildMode_Blueprint"));
			Hologram->SetScrollRotateValue(Case.Scroll);
			Hologram->SetSnapToGuideLines(Case.bGuidelines);
			FHitResult Hit = HitOn(Target, Case.Aim, Case.Normal == Ground ? Up : Case.Normal);
			if (Case.Normal == Ground)
			{
				// The hit keeps its location but loses its actor, so the hologram must find the
				// neighbour without being told of it.
				Hit.HitObjectHandle = nullptr;
			}
			RunHologramFrame(*Hologram, Hit, Gun->GetBuilderInventory());

			const FTransform Relative = Hologram->GetActorTransform().GetRelativeTransform(Target->GetActorTransform());
			EXPECT_TRUE(IsNear(Relative.GetLocation(), Case.Location));
			EXPECT_TRUE(IsNear(Relative.GetUnitAxis(EAxis::X) * 100, FRotator(0, Case.Yaw, 0).Vector() * 100));
			Target->Destroy();
		}
	}
}

// In the table an aim at 210 already sends the blueprint to the next place at 800. Here a second
// slab fills that place, so even an aim at 310 must end on the first slab, at 300.
TEST_F(Snapping, ABlueprintStaysOnAFoundationWhoseNeighbourItWouldGoInto)
{
	AActor* const Slab = PutTarget(TEXT("Slab"), FTransform(FRotator(0, 37.4, 0), Site + FVector(0, 0, 3000)));
	PutTarget(TEXT("Slab"), FTransform(Slab->GetActorRotation(), Slab->GetActorTransform().TransformPosition(FVector(800, 0, 0))));
	const AKRHologram* const Hologram = Hold(Crib);
	RunHologramFrame(*Gun->GetHologram(), HitOn(Slab, FVector(310, 20, 50), Up), Gun->GetBuilderInventory());
	EXPECT_TRUE(IsNear(Slab->GetActorTransform().InverseTransformPosition(Hologram->GetActorLocation()), FVector(300, 0, 50)));
	EXPECT_NEAR(Hologram->GetActorRotation().Yaw, 37, 0.01) << "A blueprint stands at a whole degree.";
}

TEST_F(Snapping, NothingReachesThroughTheEdgeOfADesigner)
{
	IKRDismantleInterface::Execute_Dismantle(Yard->GetBuildablesInBlueprintDesigner()[0]);
	Advance(3);
	// With the price in the bag, a lack of items cannot be among the reasons that are checked
	// below.
	Gun->GetBuilderInventory()->AddStack(FInventoryStack(100, LoadContentClass(Clay)), true);
	Gun->GetBuilderInventory()->AddStack(FInventoryStack(100, LoadContentClass(TinPlate)), true);
	// Along this line there is neither a terminal nor a store.
	const std::pair<double, bool> Cases[] = { { 0, true }, { 1000, true }, { 1550, false }, { 1750, false }, { 2700, true } };
	for (const auto& [Y, bIsFree] : Cases)
	{
		for (const bool bIsBlueprint : { false, true })
		{
			const AKRHologram* const Hologram = bIsBlueprint ? Hold(Crib) : Gun->Hold(TEXT("Machines/Recipe_Corncrib"));
			const FVector Target = Site + FVector(0, Y, Y < 1600 ? 100 : 0);
			Gun->AimAt(Target);
			Gun->AimAt(Target); // The frame in which a hologram enters a designer is refused.
			EXPECT_EQ(ReasonsOf(Hologram).IsEmpty(), bIsFree) << Y << " " << bIsBlueprint << TCHAR_TO_UTF8(*ReasonsOf(Hologram));
		}
	}
}
