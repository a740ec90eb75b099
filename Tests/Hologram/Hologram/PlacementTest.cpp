/*
 * Holds a hologram in a build gun, runs frames for it, and checks where it ends up, which reasons
 * speak against building there, and what it costs and constructs. A test puts buildings around
 * Site, holds a recipe and then either lets the gun trace to a point or passes in a hit of its
 * own, which needs no matching geometry. Locations and reasons are results of a frame, so a change
 * of scroll angle, settings or surroundings shows only after aiming again. A locked hologram keeps
 * its place through such frames and moves by nudges alone. The guideline test also runs the search
 * on several threads and compares it with a run on one.
 */
#include "Async/TaskGraphInterfaces.h"
#include "Buildables/KRBuildableBeam.h"
#include "Buildables/KRFactoryLegsComponent.h"
#include "BusyWorkers.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "HAL/PlatformTLS.h"
#include "HAL/ThreadingBase.h"
#include "CompositeFixture.h"
#include "Inventory/KRCentralStorageSubsystem.h"
#include "Hologram/KRGenericBuildableHologram.h"
#include "Lightweights.h"
#include "Ports.h"
#include "PowerGrid.h"

#include <condition_variable>
#include <mutex>

namespace
{
	const TCHAR* const Slab = TEXT("Architecture/Build_SolidSlab");
	const TCHAR* const Smelter = TEXT("Machines/Build_Smelter");

	class Placement : public FCompositeFixture
	{
	public:
		Placement() { Equip(Server.Join()); }

		/** Runs a frame for a hit that no trace has made. */
		void HitAt(AActor* Actor, const FVector& Location, const FVector& Normal)
		{
			FHitResult Hit(Actor, nullptr, Location, Normal);
			// The constructor fills in the actor, the location and the normal, but leaves the
			// blocking flag false and both trace ends at zero.
			Hit.bBlockingHit = true;
			// The made-up trace runs straight into the face. For an upward normal at height 50 it
			// goes from 550 down to -450.
			Hit.TraceStart = Location + Normal * 500.0;
			Hit.TraceEnd = Location - Normal * 500.0;
			RunHologramFrame(*Gun->GetHologram(), Hit, Gun->GetBuilderInventory());
		}
	};

	FKRClearanceData MakeCube(EClearanceType Type, const FTransform& Transform = FTransform::Identity)
	{
		FKRClearanceData Cube;
		Cube.Type = Type;
		// The sides are 100 long and centred on the origin, so two unturned cubes touch when their
		// centres are exactly 100 apart.
		Cube.ClearanceBox = FBox(FVector(-50), FVector(50));
		Cube.RelativeTransform = Transform;
		return Cube;
	}

	/** Holds each thread of a parallel loop until the expected number of them is in it at once. */
	class FThreadMeeting
	{
	public:
		// Takes no lock, so it must be called before the loop starts and not while threads can
		// still arrive.
		void Begin(int32 InNumExpected)
		{
			NumExpected = InNumExpected;
			Threads.Reset();
		}

		/** Does nothing outside of a parallel loop. It gives up after a while, so that a missing thread fails the test and does not hang it. */
		void Arrive()
		{
			if (IsInParallelGameThread())
			{
				// Guards the list of threads. The wait below releases the lock while it sleeps, or
				// no second thread could get in to be counted.
				std::unique_lock Lock(Mutex);
				// A thread that comes by several times counts once. With one expected thread, the
				// first arrival already fulfils the condition and nobody waits.
				Threads.AddUnique(FPlatformTLS::GetCurrentThreadId());
				Arrived.notify_all();
				// A waiting thread cannot take more work from the loop, so the remaining work has
				// to go to other threads. Once enough have met, later arrivals pass without
				// waiting.
				Arrived.wait_for(Lock, std::chrono::seconds(20), [this] { return Threads.Num() >= NumExpected; });
			}
		}

		// Reads without the lock, so the count is meant for the time after the loop has ended.
		int32 CountThreads() const { return Threads.Num(); }

	private:
		std::mutex Mutex;
		std::condition_variable Arrived;
		TArray<uint32> Threads;
		int32 NumExpected = 0;
	};

	// Compares with a tolerance of zero, because the same calculation has to give the same numbers
	// on whichever thread it runs.
	bool IsSameGuideline(const FKRHologramGuidelineData& A, const FKRHologramGuidelineData& B)
	{
		return A.mGuidelineStartObject == B.mGuidelineStartObject && A.mGuidelineEndObject == B.mGuidelineEndObject
			&& A.mGuidelineTransform.Equals(B.mGuidelineTransform, 0.0) && A.mConnectionOffset == B.mConnectionOffset && A.mGuidelineType == B.mGuidelineType
			&& A.mStartConnectionType == B.mStartConnectionType && A.mEndConnectionType == B.mEndConnectionType;
	}
}

// One hologram goes through all the cases, so reasons left over from an earlier frame would show
// up in a later one.
TEST_F(Placement, AMachineSaysWhyItCannotBeBuilt)
{
	Put(Smelter, Site);
	Put(TEXT("/Tests/Buildables/Build_Trestle"), Site + FVector(3000, 0, -200));
	AActor* const Blocked = Put(TEXT("Buildables/Build_Depot"), Site + FVector(3000, 900, 0));
	AKRHologram* const Hologram = Gun->Hold(RollerRecipe);
	// No frame has run yet, so the hologram has not been validated anywhere.
	EXPECT_EQ(ReasonsOf(Hologram), TEXT("Initializing"));

	// The first two cases lie 10 apart on either side of the smelter's clearance. The last one is
	// a free spot after three refused ones, which shows that a good aim clears the reasons again.
	// The outline's stencil value is 5 without a reason and 6 with one.
	const struct
	{
		FVector Aim;
		const TCHAR* Reasons;
		int32 Stencil;
	} Cases[] = {
		{ Site + FVector(400, 0, 0), TEXT(""), 5 },
		{ Site + FVector(390, 0, 0), TEXT("EncroachingClearance"), 6 },
		{ Site + FVector(0, 0, 5000), TEXT("InvalidAimLocation"), 6 },
		{ Blocked->GetActorLocation(), TEXT("InvalidAimLocation"), 6 },
		{ Site + FVector(0, -1000, 0), TEXT(""), 5 },
	};
	for (const auto& Case : Cases)
	{
		Gun->AimAt(Case.Aim);
		EXPECT_EQ(ReasonsOf(Hologram), Case.Reasons);
		EXPECT_EQ(FindComponent<UMeshComponent>(Hologram, TEXT("MainMesh"))->CustomDepthStencilValue, Case.Stencil);
	}

	// The last case accepted this spot on the ground. Raised by 200 and without an actor under it,
	// it has no floor.
	HitAt(nullptr, Site + FVector(0, -1000, 200), FVector::UpVector);
	EXPECT_EQ(ReasonsOf(Hologram), TEXT("InvalidFloor"));
	// The hologram is only 5 away from the smelter's origin. Other reasons may be listed as well,
	// hence the search for just this one.
	HitAt(nullptr, Site + FVector(5, 0, 0), FVector::UpVector);
	EXPECT_TRUE(ReasonsOf(Hologram).Contains(TEXT("IdenticalOverlappingBuildable")));

	// The lamp's own clearance is soft, so it only warns.
	AKRHologram* const Lamp = Gun->Hold(WallLampRecipe);
	Gun->AimAt(Site + FVector(0, 210, 0));
	EXPECT_EQ(ReasonsOf(Lamp), TEXT("EncroachingSoftClearance MustSnapWall"));
	// A slab reaches 400 to each side, so one centred at Y 590 has its face at 190, which is where
	// the hit lies. The lamp now has its wall but is still within the smelter's clearance.
	HitAt(Put(Slab, Site + FVector(0, 590, 50)), Site + FVector(0, 190, 50), FVector(0, -1, 0));
	EXPECT_EQ(Lamp->GetPlacementMaterialState(), EHologramMaterialState::HMS_WARNING);
	EXPECT_TRUE(Lamp->CanConstruct());
}

// Calls the overlap test directly with cubes of 100, so no frame and no real clearance of either
// building plays a part.
TEST_F(Placement, PairsOfClearanceBoxes)
{
	using enum EClearanceType;
	using enum EClearanceOverlapResult;
	const AKRHologram* const Hologram = Gun->Hold(RollerRecipe);
	AActor* const Other = Put(Smelter, FVector::ZeroVector);
	const auto At = [](double X, double Yaw = 0) { return FTransform(FRotator(0, Yaw, 0), FVector(X, 0, 0)); };
	// Cubes at 99.5 overlap by half a unit, which is tolerated, while 2 units at 98 are not.
	// Turned by 45 degrees, a cube reaches 70.7 along X, so the limit is 120.7: 118 blocks and 121
	// does not. At (90, 90) the boxes overlap along X and Y, but along the diagonal the centres
	// are 127.3 apart and only 120.7 is needed. A scale of -2 has to count as a half size of 100,
	// and 50 + 100 exceeds 140.
	const struct
	{
		EClearanceType Own, Theirs;
		FTransform Place;
		EClearanceOverlapResult Result;
	} Cases[] = {
		{ CT_Default, CT_Default, At(100), COR_None },
		{ CT_Default, CT_Default, At(99.5), COR_None },
		{ CT_Default, CT_Default, At(98), COR_Block },
		{ CT_Default, CT_Default, At(-98), COR_Block },
		{ CT_Default, CT_Default, At(118, 45), COR_Block },
		{ CT_Default, CT_Default, At(121, 45), COR_None },
		{ CT_Default, CT_Default, FTransform(FRotator(0, 45, 0), FVector(90, 90, 0)), COR_None }, // Only a face of the other box separates these.
		{ CT_Default, CT_Default, FTransform(FQuat::Identity, FVector(140, 0, 0), FVector(-2, 1, 1)), COR_Block },
		{ CT_Soft, CT_Soft, At(0), COR_Soft },
		{ CT_Default, CT_Soft, At(0), COR_Soft },
		{ CT_Soft, CT_BlockEverything, At(0), COR_Block },
		{ CT_BlockEverything, CT_Soft, At(0), COR_Block },
	};
	for (const auto& Case : Cases)
	{
		// The subtraction gives the index of the row, which names the failing case.
		EXPECT_EQ(Hologram->TestClearanceOverlap(MakeCube(Case.Own), MakeCube(Case.Theirs, Case.Place), Other), Case.Result) << &Case - Cases;
	}

	// The response of the hologram's own box decides. As the first argument the lenient box
	// ignores another soft one, and as the second it changes nothing.
	FKRClearanceData Lenient = MakeCube(CT_Soft);
	Lenient.SoftClearanceResponse = ESoftClearanceOverlapResponse::SCOR_IgnoreBothSoft;
	EXPECT_EQ(Hologram->TestClearanceOverlap(Lenient, MakeCube(CT_Soft), Other), COR_None);
	EXPECT_EQ(Hologram->TestClearanceOverlap(MakeCube(CT_Soft), Lenient, Other), COR_Soft);
	// Without the last argument the boxes would be 800 apart. The offset moves the hologram's box
	// onto the other one.
	EXPECT_EQ(Hologram->TestClearanceOverlap(MakeCube(CT_Default), MakeCube(CT_Default, At(800)), Other, FVector(800, 0, 0)), COR_Block);
}

TEST_F(Placement, ScrollingRoundsAndWraps)
{
	AKRHologram* const Hologram = Gun->Hold(RollerRecipe);
	// A step adds 10 to a multiple of 10: 7 and 15 both end at 20 as if from 10, -7 ends at 10 as
	// if from 0. Past 180 the angle wraps, so 190 becomes -170, while 180 and -180 themselves both
	// stay. MAX_int32 steps are whole turns of 36 steps and 19 left over, thus 190 and again -170.
	// Their product with 10 does not fit into 32 bits.
	const int32 Cases[][3] = { { 7, 1, 20 }, { 15, 1, 20 }, { -7, 1, 10 }, { -17, 1, 0 }, { 170, 1, 180 }, { 180, 1, -170 }, { -170, -1, -180 },
		{ -180, -1, 170 }, { 0, MAX_int32, -170 } };
	for (const auto& [From, Delta, To] : Cases)
	{
		Hologram->SetScrollRotateValue(From);
		Hologram->Scroll(Delta);
		EXPECT_EQ(Hologram->GetScrollRotateValue(), To) << From;
	}
}

TEST_F(Placement, TheCostIncludesEnabledChildrenAndCentralStorageCounts)
{
	// Has to come before the recipe is held, since the cast below needs the smelter's hologram to
	// be a composite one.
	UseCompositeSmelter();
	UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
	ACompositeHologram* const Hologram = CastChecked<ACompositeHologram>(Gun->Hold(SmelterRecipe));
	// Multiplies the hologram's own cost but not that of its parts: 5 times 20 clay, and 8 more
	// for the single annex.
	Hologram->Copies = 5;
	AKRHologram* const Annex = Hologram->AddPart(TEXT("Annex"), RollerRecipe);

	const TArray<FItemAmount> Cost = Hologram->GetCost(true);
	ASSERT_EQ(Cost.Num(), 2);
	EXPECT_EQ(Cost[0].ItemClass.Get(), Clay);
	EXPECT_EQ(Cost[0].Amount, 5 * 20 + 8);
	// Four is not a multiple of the five copies. This item comes from the annex alone.
	EXPECT_EQ(Cost[1].Amount, 4);

	const auto IsUnaffordable = [&]
	{
		// The reasons are worked out in a frame, so each question needs a new one.
		Gun->AimAt(Site);
		return ReasonsOf(Hologram).Contains(TEXT("Unaffordable"));
	};
	EXPECT_TRUE(IsUnaffordable());
	// Without the annex the cost is 100 clay, which the builder can pay. The 8 clay of the annex
	// are what he lacks.
	Annex->SetDisabled(true);
	EXPECT_FALSE(IsUnaffordable());
	Annex->SetDisabled(false);
	// The storage holds exactly the missing 8 clay. The rest still comes out of the builder's
	// inventory, so both sources are added up.
	SetValue(AKRCentralStorageSubsystem::Get(Server.Get()), TEXT("mStoredItems"), TArray<FItemAmount>{ FItemAmount(Clay, 8) });
	EXPECT_FALSE(IsUnaffordable());

	// Without an inventory only the 8 clay in the storage are left, far short of 108.
	Hologram->ValidatePlacementAndCost(nullptr);
	EXPECT_TRUE(ReasonsOf(Hologram).Contains(TEXT("Unaffordable")));
}

TEST_F(Placement, OnAFloorItTakesTheGridAndTheYawAndIsNudgedAlongThem)
{
	const FTransform Floor = Put(Slab, Site + FVector(0, 0, 50), FRotator(0, 30, 0))->GetActorTransform();
	AKRHologram* const Hologram = Gun->Hold(RollerRecipe);
	Hologram->SetScrollRotateValue(100);
	// In the slab's own axes the grid of 100 takes 130 to 100 and -49 to 0. The height of 50 is
	// the top of the slab.
	const FVector Aim = Floor.TransformPosition(FVector(130, -49, 50));
	Gun->AimAt(Aim);
	EXPECT_TRUE(IsNear(Hologram->GetActorLocation(), Floor.TransformPosition(FVector(100, 0, 50))));
	// On the floor the scroll angle of 100 counts as 90, and the slab's yaw of 30 is added.
	EXPECT_NEAR(Hologram->GetActorRotation().Yaw, 120, 0.01);
	EXPECT_EQ(ReasonsOf(Hologram), TEXT(""));

	// Nudging starts from a locked place. It also keeps the aim further down from moving the
	// hologram.
	Hologram->LockHologramPosition(true);
	for (int32 Step = 0; Step < 8; ++Step)
	{
		// The world's X direction is matched to the nearest axis of the turned slab. Eight steps
		// of 100 take the hologram from 100 to 900 along that axis.
		EXPECT_EQ(Hologram->NudgeTowardsWorldDirection(FVector(1, 0, 0)), ENudgeFailReason::NFR_Success) << Step;
	}
	EXPECT_EQ(Hologram->NudgeTowardsWorldDirection(FVector(1, 0, 0)), ENudgeFailReason::NFR_ExceedMaxDistance);
	// The limit of 800 holds for each axis by itself. X is already there and its 100 are cut off,
	// but Y still moves by -100, so the nudge as a whole succeeds and leaves an offset of (800,
	// -100).
	EXPECT_EQ(Hologram->AddNudgeOffset(Floor.TransformVector(FVector(100, -100, 0))), ENudgeFailReason::NFR_Success);
	Gun->AimAt(Site + FVector(9000, 0, 0));
	EXPECT_TRUE(IsNear(Hologram->GetActorLocation(), Floor.TransformPosition(FVector(900, -100, 50))));

	Hologram->LockHologramPosition(false);
	// A hit needs an actor, which a lightweight only has as a temporary. X snaps from 250 to 300,
	// and the height is that of the ramp at the snapped point, 75 below its middle, and not the
	// height of the hit.
	HitAt(BuildLightweight(Server, TEXT("Ramp"), Site + FVector(0, 3000, 500)).SpawnTemporaryBuildable(), Site + FVector(250, 3000, 500), FVector::UpVector);
	EXPECT_TRUE(IsNear(Hologram->GetActorLocation(), Site + FVector(300, 3000, 500 - 75)));
}

TEST_F(Placement, LegsRaiseItOntoTheHighestFoot)
{
	// The slab covers X from 200 to 1000 and is 100 high, so it lies under some of the feet while
	// the others are above the ground.
	Put(Slab, Site + FVector(600, 0, 50));
	AKRHologram* const Hologram = Gun->Hold(StilthouseRecipe);
	Gun->AimAt(Site);
	EXPECT_NEAR(Hologram->GetActorLocation().Z, 100, 1);
	EXPECT_EQ(ReasonsOf(Hologram), TEXT(""));

	TArray<AActor*> Children;
	const TArray<FFeetOffset> Feet = Hologram->Construct(Children, {})->FindComponentByClass<UKRFactoryLegsComponent>()->GetFeetOffsets();
	ASSERT_EQ(Feet.Num(), 4);
	// The building stands at the height of the slab. A foot beyond the slab reaches down 100 to
	// the ground, and one on the slab does not have to reach at all.
	EXPECT_NEAR(Feet[0].OffsetZ, -100, 1);
	EXPECT_NEAR(Feet[3].OffsetZ, 0, 1);

	// At this height there is nothing for the legs to stand on.
	HitAt(nullptr, Site + FVector(0, 3000, 1500), FVector::UpVector);
	EXPECT_EQ(ReasonsOf(Hologram), TEXT("InvalidFloor"));
}

TEST_F(Placement, WhatHasLegsStandsInARoomAndNotOnItsCeiling)
{
	constexpr double WallHeight = 400.0;
	Put(Slab, Site + FVector(0, 0, 50));
	// The underside of this slab is at 500 and its top at 600. A search for the floor that began
	// above the ceiling would find 600 where 100 is right.
	Put(Slab, Site + FVector(0, 0, 100 + WallHeight + 50));
	for (const TCHAR* const Recipe : { StilthouseRecipe, TEXT("Machines/Recipe_Corncrib") })
	{
		const AKRHologram* const Hologram = Gun->Hold(Recipe);
		// The eye is inside the room, so the line of sight reaches the floor without crossing the
		// ceiling.
		Gun->AimAt(Site + FVector(0, 0, 100), Site + FVector(-300, 0, 300));
		EXPECT_NEAR(Hologram->GetActorLocation().Z, 100, 1) << TCHAR_TO_UTF8(Recipe);
		EXPECT_EQ(ReasonsOf(Hologram), TEXT(""));
	}
}

// Tries each of the three snap axes on ten faces. The chosen axis of the lamp has to point along
// the face's normal, wherever the face belongs to.
TEST_F(Placement, TheSnapAxisPointsOutOfEveryFace)
{
	const FRotator Turned(0, 30, 0);
	const FVector Above = Site + FVector(0, 0, 1000);
	AKRBuildable* const Foundation = Put(Slab, Above, Turned);
	AKRBuildable* const Pillar = Put(TEXT("Buildables/Build_Pillar"), Above, Turned);
	AKRBuildableBeam* const Beam = Put<AKRBuildableBeam>(TEXT("Buildables/Build_Beam"), Above, Turned);
	// The length is no multiple of 100, so the end of the beam differs from every grid point.
	Beam->SetLength(250);
	// Set before the wall is put up, so that the wall stays an actor that a hit can name.
	SetConsoleVariable(TEXT("KR.AllowLightweightManagement"), TEXT("0"));
	AKRBuildable* const Wall = Put(TEXT("Architecture/Build_Wall"), Above, Turned);
	// Aim, normal and place are in the axes of the buildings. Within a face the grid is 100, as
	// 160 becomes 200 and 20 becomes 0, but a place does not leave the building: on the beam 390
	// ends at 250, and on the wall 480 ends at its edge at 400.
	const struct
	{
		AKRBuildable* Building;
		FVector Aim, Normal, Place;
	} Faces[] = {
		{ Foundation, { 130, -49, 50 }, { 0, 0, 1 }, { 100, 0, 50 } },
		{ Foundation, { 130, 260, -50 }, { 0, 0, -1 }, { 100, 300, -50 } },
		{ Foundation, { 400, 160, 20 }, { 1, 0, 0 }, { 400, 200, 0 } },
		{ Foundation, { 40, -400, 20 }, { 0, -1, 0 }, { 0, -400, 0 } },
		{ Pillar, { -100, 20, 160 }, { -1, 0, 0 }, { -100, 0, 200 } },
		{ Pillar, { 60, 10, -200 }, { 0, 0, -1 }, { 100, 0, -200 } },
		{ Beam, { 149, 50, 10 }, { 0, 1, 0 }, { 100, 50, 0 } },
		{ Beam, { 390, 10, 50 }, { 0, 0, 1 }, { 250, 0, 50 } },
		{ Wall, { 25, 30, 380 }, { 1, 0, 0 }, { 25, 0, 400 } },
		{ Wall, { -25, 480, 120 }, { -1, 0, 0 }, { -25, 400, 100 } },
	};

	AKRHologram* const Lamp = Gun->Hold(WallLampRecipe);
	// The lamp asks for a wall by itself. These settings open the other kinds of faces to it.
	SetValue(Lamp, TEXT("mCanSnapToFoundationFloor"), true);
	SetValue(Lamp, TEXT("mCanSnapToFoundationCeiling"), true);
	SetValue(Lamp, TEXT("mBeamSnappingMode"), EBeamSnappingMode::BSM_AllSides);
	SetValue(Lamp, TEXT("mPillarSnappingMode"), EPillarSnappingMode::PSM_AllSides);
	Lamp->SetScrollRotateValue(90);
	// All the buildings share this transform and stand inside each other. That does no harm,
	// because the hits are made up and no trace has to choose between them.
	const FTransform Frame(Turned, Above);
	for (const EAxis::Type Axis : { EAxis::X, EAxis::Y, EAxis::Z })
	{
		SetValue<TEnumAsByte<EAxis::Type>>(Lamp, TEXT("mSnapAxis"), Axis);
		for (const auto& Face : Faces)
		{
			SCOPED_TRACE(testing::Message() << "axis " << Axis << ", face " << &Face - Faces);
			HitAt(Face.Building, Frame.TransformPosition(Face.Aim), Frame.TransformVector(Face.Normal));
			EXPECT_TRUE(IsNear(Frame.InverseTransformPosition(Lamp->GetActorLocation()), Face.Place));
			EXPECT_TRUE(IsNear(Lamp->GetActorTransform().GetUnitAxis(Axis), Frame.TransformVector(Face.Normal)));
		}
	}

	// The loop checks only where the axis points and not the turn around it. Z is the snap axis
	// that the loop left behind, so the turn is the yaw: 30 of the slab minus 90 of the scroll
	// angle.
	HitAt(Foundation, Above + FVector(0, 0, 50), FVector::UpVector);
	EXPECT_NEAR(Lamp->GetActorRotation().Yaw, 30 - 90, 0.01) << "On a foundation the scroll angle is negated.";
}

TEST_F(Placement, ALampIsNudgedToTheViewersRightOnAWallAndOffIt)
{
	BuildLightweight(Server, TEXT("Wall"), Site);
	AKRHologram* const Lamp = Gun->Hold(WallLampRecipe);
	const FVector Eye = Site + FVector(-600, 0, 200);
	// The first aim hits the wall. The second ends on the ground in front of it, where the lamp
	// cannot be built but can still be nudged.
	for (const FVector& Aim : { Site + FVector(0, 0, 200), Site + FVector(-300, 0, 0) })
	{
		Gun->AimAt(Aim, Eye);
		EXPECT_EQ(Lamp->CanConstruct(), Aim.Z > 0);
		Lamp->LockHologramPosition(true);
		// Only the trace is filled in here, and it gives the direction of view. The viewer looks
		// along X, so his right is the world's Y.
		Lamp->NudgeHologram(FVector(0, 1, 0), FHitResult(Eye, Aim));
		EXPECT_TRUE(IsNear(Lamp->GetNudgeOffset(), FVector(0, 100, 0)));
		// The second round expects an offset of 100 again and not 200, so unlocking has to drop
		// the first nudge.
		Lamp->LockHologramPosition(false);
	}
}

TEST_F(Placement, APegSnapsOntoASocketAndCannotBeNudged)
{
	UClass* const Trestle = LoadContentClass(TEXT("/Tests/Buildables/Build_Trestle"));
	// Gives the roller the trestle's decorator, and with it attachment points that fit the post.
	// It has to happen before the hologram is made from these defaults.
	ChangeDefaults<AKRBuildable>(LoadContentClass(TEXT("Machines/Build_Roller")))->mDecoratorClass = GetDefault<AKRBuildable>(Trestle)->mDecoratorClass;
	AKRBuildable* const Post = Put(TEXT("/Tests/Buildables/Build_Trestle"), Site, FRotator(0, 30, 0));
	AKRHologram* const Hologram = Gun->Hold(RollerRecipe);

	HitAt(Post, Site + FVector(50, 0, 390), FVector::ForwardVector);
	Hologram->LockHologramPosition(true);
	EXPECT_FALSE(Hologram->CanNudgeHologram());
	Hologram->LockHologramPosition(false);
	// The roller faces the post, so its yaw is the post's 30 turned by 180.
	EXPECT_NEAR(Hologram->GetActorRotation().Yaw, -150, 0.01);

	// The hologram has two points that fit, its foot and its top. Scrolling changes between them.
	const double Height = Hologram->GetActorLocation().Z;
	Hologram->Scroll(-1);
	HitAt(Post, Site + FVector(50, 0, 390), FVector::ForwardVector);
	// The two points lie equally far above and below the middle, so the two heights add up to 400.
	EXPECT_TRUE(IsNear(Hologram->GetActorLocation(), Site + FVector(0, 0, 400 - Height)));
	// At a height of 200 both places would be the same, and the check before this one would pass
	// without any change.
	EXPECT_NE(Height, 200);

	HitAt(Post, Site + FVector(50, 0, -300), FVector::ForwardVector);
	EXPECT_TRUE(Hologram->IsHidden()) << "Every point is out of reach.";
}

TEST_F(Placement, ItSnapsBesideTheBuildingThatItStandsAgainst)
{
	const FTransform Neighbour = Put(Smelter, Site, FRotator(0, 30, 0))->GetActorTransform();
	AKRHologram* const Hologram = Gun->Hold(StilthouseRecipe);
	Hologram->SetUseAutomaticClearanceSnapping(true);
	Hologram->SetScrollRotateValue(100);
	// Along the neighbour's X the hologram moves out from 300 to 400, where the two stand side by
	// side. Along Y it takes the grid, from 130 to 100.
	Gun->AimAt(Neighbour.TransformPosition(FVector(300, 130, 0)));
	// The height is left out of the comparison, since legs can raise this building.
	EXPECT_TRUE(IsNear(Neighbour.InverseTransformPosition(Hologram->GetActorLocation()) * FVector(1, 1, 0), FVector(400, 100, 0)));
	EXPECT_NEAR(Hologram->GetActorRotation().Yaw, 120, 0.01);
	EXPECT_EQ(ReasonsOf(Hologram), TEXT(""));
}

TEST_F(Placement, ItLinesUpWithAFreePortUnlessABuildingIsBetween)
{
	Put(Smelter, Site);
	AKRHologram* const Hologram = Gun->Hold(RollerRecipe);
	const UInstancedStaticMeshComponent* const Lines = FindComponent<UInstancedStaticMeshComponent>(Hologram, TEXT("GuidelineMeshes"));
	const FVector Aim = Site + FVector(1500, 60, 0);
	// Guidelines are not switched on yet, so the 60 to the side of the smelter's line remain and
	// no line is drawn.
	Gun->AimAt(Aim);
	EXPECT_TRUE(IsNear(Hologram->GetActorLocation(), Aim));
	EXPECT_EQ(Lines->GetInstanceCount(), 0);

	Hologram->SetSnapToGuideLines(true);
	Gun->AimAt(Aim);
	EXPECT_TRUE(IsNear(Hologram->GetActorLocation(), Site + FVector(1500, 0, 0)));
	FTransform Line;
	ASSERT_TRUE(Lines->GetInstanceTransform(0, Line, true));
	// The line is drawn around its middle, halfway along the 1500 between the two machines.
	EXPECT_TRUE(IsNear(Line.GetLocation(), Site + FVector(750, 0, 100)));
	EXPECT_NEAR(Line.GetScale3D().X, 11, 0.01);

	// The pillar is 200 wide and 400 high, so it stands across the line, which runs at a height of
	// 100. The line is lost and the hologram stays at the aim.
	Put(TEXT("Buildables/Build_Pillar"), Site + FVector(700, 0, 200));
	Gun->AimAt(Aim);
	EXPECT_TRUE(IsNear(Hologram->GetActorLocation(), Aim));
}

TEST_F(Placement, ItTakesTheNearerOneOfTwoGuidelines)
{
	// The nearer line belongs once to the building that was put up first and once to the second,
	// so a choice by order would fail one of the rounds.
	for (const auto& [West, East, Expected] : { std::tuple(20.0, -60.0, 20.0), { 60.0, -20.0, -20.0 } })
	{
		AKRBuildable* const Buildings[] = { Put(Smelter, Site + FVector(-1500, West, 0)), Put(Smelter, Site + FVector(1500, East, 0)) };
		AKRHologram* const Hologram = Gun->Hold(RollerRecipe);
		Hologram->SetSnapToGuideLines(true);
		Gun->AimAt(Site);
		EXPECT_TRUE(IsNear(Hologram->GetActorLocation(), Site + FVector(0, Expected, 0)));
		for (AKRBuildable* const Building : Buildings)
		{
			// Otherwise the next round would still be offered the lines of this one.
			Building->Destroy();
		}
	}
}

TEST_F(Placement, OfTwoGuidelinesThatAreEquallyNearItTakesTheSameWhicheverBuildingThePlayerHasPassedFirst)
{
	AKRBuildable* const Buildings[] = { Put(Smelter, Site + FVector(-1500, 50, 0)), Put(Smelter, Site + FVector(1500, -50, 0)) };
	AKRHologram* const Hologram = Gun->Hold(RollerRecipe);
	Hologram->SetSnapToGuideLines(true);
	Gun->AimAt(Site);
	const FVector Expected = Hologram->GetActorLocation();
	EXPECT_FALSE(IsNear(Expected, Site)) << "It snaps to one of the lines.";
	for (AKRBuildable* const PassedLast : Buildings)
	{
		// Leaving and coming back puts the building last among the nearby ones, so each of the two
		// gets its turn at being last.
		Hologram->OnNearbyBuildableOverlapEnd(PassedLast);
		Hologram->OnNearbyBuildableOverlapBegin(PassedLast);
		Gun->AimAt(Site);
		EXPECT_TRUE(IsNear(Hologram->GetActorLocation(), Expected));
	}
}

TEST_F(Placement, EightWorkersFindTheGuidelinesThatOneFinds)
{
	AKRBuildableHologram* const Hologram = CastChecked<AKRBuildableHologram>(Gun->Hold(RollerRecipe));
	// Brings the hologram into the middle before the search is called directly.
	Gun->AimAt(Site);

	// Each of the eight chunks has three buildings. The first is a witness, at which the threads wait for each other.
	FThreadMeeting Meeting;
	TArray<AActor*> Buildings;
	for (int32 Index = 0; Index < 24; ++Index)
	{
		// The buildings stand 15 degrees apart on a circle of 1800, within the 2000 that is
		// searched, and face four directions in turn.
		const FTransform Place(FRotator(0, Index % 4 * 90, 0), Site + FRotator(0, Index * 15, 0).Vector() * 1800);
		AKRBuildable* const Building = SpawnBuilding(Server, Index % 3 == 0 ? AWitnessBuilding::StaticClass() : LoadContentClass(Smelter), Place);
		if (AWitnessBuilding* const Witness = Cast<AWitnessBuilding>(Building))
		{
			// A thread stays at the witness of its chunk until the others are at theirs, so a fast
			// thread cannot do the work of all.
			Witness->OnAskedForCentreLine = [&Meeting] { Meeting.Arrive(); };
		}
		Hologram->OnNearbyBuildableOverlapBegin(Building);
		Buildings.Add(Building);
	}
	const auto GatherOn = [&](int32 NumThreads)
	{
		TArray<FKRHologramGuidelineData> Lines;
		// Resets the count before the loop begins, as no thread is in it yet.
		Meeting.Begin(NumThreads);
		Hologram->GatherNearbyGuidelines(Site, Lines, 2000, 15);
		EXPECT_EQ(Meeting.CountThreads(), NumThreads);
		return Lines;
	};

	TArray<FKRHologramGuidelineData> Alone;
	// With every worker occupied, the calling thread has to go through all the chunks itself. This
	// gives the result that the others are measured against.
	WhileAllWorkersAreBusy([&] { Alone = GatherOn(1); });
	ASSERT_GT(Alone.Num(), 12);
	const auto GetSourceIndex = [&](const FKRHologramGuidelineData& Line)
	{
		// A line can start at the building or at one of its components, and the latter is found by
		// its outer.
		return Buildings.IndexOfByPredicate(
			[&](AActor* Building) { return Line.mGuidelineStartObject == Building || Line.mGuidelineStartObject->IsIn(Building); });
	};
	for (int32 Index = 1; Index < Alone.Num(); ++Index)
	{
		// Equal indices are allowed, because one building can give several lines.
		EXPECT_LE(GetSourceIndex(Alone[Index - 1]), GetSourceIndex(Alone[Index])) << "The lines come in the order of the buildings.";
	}

	// A machine with fewer than eight cores has fewer threads. The order in which they finish differs from round to round.
	const int32 NumThreads = FMath::Min(FTaskGraphInterface::Get().GetNumWorkerThreads() + 1, 8);
	for (int32 Round = 0; Round < 5; ++Round)
	{
		const TArray<FKRHologramGuidelineData> Together = GatherOn(NumThreads);
		// Stops here on a difference, as the loop below uses the same index for both lists.
		ASSERT_EQ(Together.Num(), Alone.Num());
		for (int32 Index = 0; Index < Together.Num(); ++Index)
		{
			EXPECT_TRUE(IsSameGuideline(Together[Index], Alone[Index])) << Index;
		}
	}
}

TEST_F(Placement, ALightweightWallIsInTheWayThroughItsTemporary)
{
	AKRBuildable* const Wall = BuildLightweight(Server, TEXT("Wall"), Site).SpawnTemporaryBuildable();
	// Leaves the cube as the wall's only clearance, so the distances below do not depend on the
	// content of the wall.
	Wall->ResetClearanceData();
	Wall->AddClearanceData(MakeCube(EClearanceType::CT_Default));
	const AKRHologram* const Hologram = Gun->Hold(RollerRecipe);
	Gun->AimAt(Site + FVector(150, 0, 0));
	EXPECT_EQ(ReasonsOf(Hologram), TEXT("EncroachingClearance"));
	Gun->AimAt(Site + FVector(300, 0, 0));
	EXPECT_EQ(ReasonsOf(Hologram), TEXT(""));
}

TEST_F(Placement, APlayerIsInTheWayEvenOfSoftClearance)
{
	AKRCharacterPlayer* const Builder = Gun->GetInstigatorCharacter();
	// A character's location is the middle of its capsule. Raised by half the height, it stands on
	// the ground.
	Builder->SetActorLocation(Site + FVector(0, 0, Builder->GetSimpleCollisionHalfHeight()));

	const AKRHologram* const Machine = Gun->Hold(RollerRecipe);
	Gun->AimAt(Site + FVector(150, 0, 0));
	EXPECT_EQ(ReasonsOf(Machine), TEXT("EncroachingPlayer"));
	Gun->AimAt(Site + FVector(400, 0, 0));
	EXPECT_EQ(ReasonsOf(Machine), TEXT(""));

	const AKRHologram* const Lamp = Gun->Hold(WallLampRecipe);
	// Soft clearance only warns about a building, but a player within it is a reason against
	// building.
	HitAt(nullptr, Site + FVector(-10, 0, 100), FVector::UpVector);
	EXPECT_EQ(ReasonsOf(Lamp), TEXT("EncroachingPlayer MustSnapWall"));
}

TEST_F(Placement, ABuildingHasItsRecipeAndItsIdWhenItBeginsPlay)
{
	AKRHologram* const Hologram = Gun->Hold(RollerRecipe);
	Gun->AimAt(Site);
	// The witness notes its recipe and its id when play begins. Had they been set after the spawn,
	// it would have noted empty ones.
	Hologram->SetBuildClass(AWitnessBuilding::StaticClass());
	FNetConstructionID Id;
	Id.Client_ID = 7;

	TArray<AActor*> Children;
	const AWitnessBuilding* const Building = CastChecked<AWitnessBuilding>(Hologram->Construct(Children, Id));
	EXPECT_EQ(Building->RecipeAtBeginPlay, LoadContentClass(RollerRecipe));
	EXPECT_EQ(Building->IdAtBeginPlay.Client_ID, 7);
}

/** Content can name a hologram where any actor may be spawned, and an item's recipe where a building's is expected. */
TEST_F(Placement, AHologramWithoutAClassToBuildIsRefused)
{
	// Only the class is taken from a proper hologram. Spawned directly, it never learns what it
	// should build.
	UClass* const HologramClass = Gun->Hold(RollerRecipe)->GetClass();
	const FLogLines Log;
	EXPECT_EQ(Server->SpawnActor<AActor>(HologramClass, Site, FRotator::ZeroRotator), nullptr);
	EXPECT_EQ(Log.Count(TEXT("has no class to build")), 1);
	// The recipe makes an item, so there is no building class to be found in it.
	EXPECT_EQ(AKRHologram::SpawnHologramFromRecipe(LoadContentClass(TEXT("Machines/Recipe_Mash")), Gun, Site), nullptr);
	EXPECT_EQ(Log.Count(TEXT("Recipe: Recipe_Mash")), 1);
}

TEST_F(Placement, AnUpgradeTakesOverPortsAndWiresAndChildrenAreBuiltAfterIt)
{
	UseCompositeSmelter();
	AKRBuildable* const Old = Put(TEXT("Machines/Build_Roller"), Site);
	AKRBuildable* const Next = Put(TEXT("Machines/Build_Roller"), Site + FVector(400, 0, 0));
	LinkBuildings(Old, Next);
	AKRBuildablePowerPole* const Pole = SpawnPole(Server, Site + FVector(0, -900, 0));
	const AKRBuildableWire* const Line = Wire(Pole, Old);

	ACompositeHologram* const Hologram = CastChecked<ACompositeHologram>(Gun->Hold(SmelterRecipe));
	// No frame is run here. The place and the target of the upgrade are set by hand.
	Hologram->SetActorLocation(Site);
	Hologram->UpgradeTarget = Old;
	Hologram->AddPart(TEXT("Annex"), RollerRecipe);
	// A disabled part is not built, so a single child comes out of Construct.
	Hologram->AddPart(TEXT("Spare"), RollerRecipe)->SetDisabled(true);

	TArray<AActor*> Children;
	const AKRBuildable* const New = CastChecked<AKRBuildable>(Hologram->Construct(Children, {}));
	EXPECT_EQ(New->GetBuiltWithRecipe().Get(), LoadContentClass(SmelterRecipe));
	EXPECT_EQ(GetInput(Next)->GetConnection(), GetOutput(New));
	// It is the same wire as before, with its far end moved from the old socket to the new one.
	EXPECT_EQ(Line->GetOppositeConnection(GetSocket(Pole)), GetSocket(New));
	EXPECT_EQ(GetSocket(Old)->GetNumConnections(), 0);
	ASSERT_EQ(Children.Num(), 1);
	EXPECT_TRUE(IsNear(Children[0]->GetActorLocation(), Site + FVector(0, 1000, 0)));
}

TEST_F(Placement, HologramsWithEveryKindOfConnectionComeAndGoWithoutAWarning)
{
	for (const TCHAR* Recipe : { TEXT("Machines/Recipe_Washery"), TEXT("Machines/Recipe_StudyDesk"), TEXT("Machines/Recipe_Granary"), WallLampRecipe })
	{
		// Listens before the recipe is held, so it also hears what the previous hologram logs when
		// it is replaced.
		FLogLines Log;
		AKRHologram* const Hologram = Gun->Hold(Recipe);
		Gun->AimAt(Site);
		Advance(0.2);
		// A hologram that failed to make its meshes could be silent, too.
		EXPECT_FALSE(Hologram->GetComponentsByTag(UMeshComponent::StaticClass(), AKRHologram::HOLOGRAM_MESH_TAG).IsEmpty());
		EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0) << TCHAR_TO_UTF8(Recipe);
	}
}
