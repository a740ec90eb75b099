/*
 * Checks how the build effect shows new buildings: which proxies and materials stand in for them,
 * in what order and how fast belts and pipes are revealed, and when the real building appears
 * again. Buildings that start their effect without a tick in between share one effect actor, so a
 * test places its batch first, changes the actor's settings next, and reads the proxies once time
 * has advanced. Materialise does this for buildings that stand already, while Build of the fixture
 * starts the effect during the spawn. GetSegmentStarts turns the spline proxies into a list of
 * positions that can be compared.
 */
#include "Belts.h"
#include "Buildables/KRBuildableBeam.h"
#include "Components/SkeletalMeshComponent.h"
#include "EffectFixture.h"
#include "Engine/SkeletalMesh.h"
#include "Materials/Material.h"
#include "Materials/MaterialInstanceConstant.h"
#include "Pipes.h"
#include "Ports.h"

class EffectActor : public FEffectFixture
{
public:
	/** Lets buildings that stand already materialise together, and returns their effect actor once it has started. */
	AKRBuildEffectActor* Materialise(const TArray<AKRBuildable*>& Buildings, const TFunction<void(AKRBuildEffectActor&)>& BeforeStart = nullptr)
	{
		// The batch must not be empty, since its first building is asked for the actor that all of
		// them share.
		for (AKRBuildable* const Building : Buildings)
		{
			Building->PlayBuildEffectActor(GetBuilder(Building->GetWorld()));
			Building->ExecutePlayBuildActorEffects();
		}
		// Settings are changed here because the effect starts within the 0.2 seconds that follow.
		if (BeforeStart)
		{
			BeforeStart(*Buildings[0]->GetBuildEffectActor());
		}
		Advance(0.2);
		return Buildings[0]->GetBuildEffectActor();
	}

	/** Returns the X at which each segment begins, in the order of the reveal. */
	static TArray<int32> GetSegmentStarts(const AKRBuildEffectActor* Effect)
	{
		const TArray<USplineMeshComponent*> Segments = GetProxies<USplineMeshComponent>(Effect);
		TArray<int32> Starts;
		// Each proxy is filed by its Index parameter and not appended, so the order of the
		// components does not matter. An effect without segments gives an empty array.
		Starts.SetNum(Segments.Num());
		for (const USplineMeshComponent* const Segment : Segments)
		{
			EXPECT_EQ(GetScalar(Segment, TEXT("NumInstances")), Segments.Num());
			Starts[static_cast<int32>(GetScalar(Segment, TEXT("Index")))] = FMath::RoundToInt32(Segment->GetStartPosition().X);
		}
		return Starts;
	}

	/** Spawns a row of linked pipes that are so short that each has one segment. */
	static TArray<AKRBuildablePipeline*> SpawnPipeRow(UWorld* World, double Start, int32 Num, UKRPipeConnectionComponent* Before = nullptr)
	{
		TArray<AKRBuildablePipeline*> Pipes;
		// Each round hangs the new pipe on the far end of the one before. With Start 2000 and Num
		// 3 the pipes begin at 2000, 2090 and 2180.
		for (double X = Start; Pipes.Num() < Num; X += 90.0)
		{
			Pipes.Add(SpawnPipe(World, FVector(X, 0.0, 0.0), FVector(X + 90.0, 0.0, 0.0), Before));
			Before = CastChecked<UKRPipeConnectionComponent>(Pipes.Last()->GetConnection1());
		}
		return Pipes;
	}

	template<class T> static T* AddMesh(AActor* Building, const FVector& Location, FName Tag = NAME_None)
	{
		T* const Mesh = NewObject<T>(Building);
		Mesh->SetWorldLocation(Location);
		// Without an argument this adds the name None, which the effect must treat like no tag.
		Mesh->ComponentTags.Add(Tag);
		Mesh->RegisterComponent();
		return Mesh;
	}
};

TEST_F(EffectActor, BeltsAndThenPipesAreRevealedFromTheirSourcesAndOnThroughOlderOnes)
{
	FTestWorld& World = Open();
	const AKRBuildable* const Source = SpawnBuilding(World, TEXT("/Tests/Conveyors/Build_Wellspring"));
	const TArray<AKRBuildableConveyorBelt*> Fed = SpawnBeltRun(World, SlowBelt, FVector::ZeroVector, { 90.f, 90.f, 500.f }, GetOutput(Source));
	const TArray<AKRBuildableConveyorBelt*> Free = SpawnBeltRun(World, SlowBelt, FVector(1000.0, 0.0, 0.0), { 90.f, 90.f, 90.f });
	const TArray<AKRBuildablePipeline*> Sourced = SpawnPipeRow(World, 2000.0, 3, SpawnFluidSink(World, FVector(2000.0, 0.0, 0.0)));
	const TArray<AKRBuildablePipeline*> Open = SpawnPipeRow(World, 3000.0, 4);

	// The cases run in order in one world. In the first, the belt of 500 is not in the batch, yet
	// it appears as four segments of 125 (from 180 to 555), and belts precede pipes although the
	// pipes lead the batch. A free run of belts begins at its first belt, and a batch of two that
	// lacks this belt gets no segments, while a lone belt or pipe shows just itself. Free pipes
	// begin at the open end if the batch contains it, here 3270, and otherwise at the batch's
	// first pipe.
	const TPair<TArray<AKRBuildable*>, TArray<int32>> Cases[] = {
		{ { Sourced[1], Sourced[0], Fed[1], Fed[0] }, { 0, 90, 180, 305, 430, 555, 2000, 2090, 2180 } },
		{ { Free[1], Free[0] }, { 1000, 1090, 1180 } },
		{ { Free[1], Free[2] }, {} },
		{ { Free[1], Open[1] }, { 1090, 3090 } },
		{ { Open[2], Open[3] }, { 3270, 3180, 3090, 3000 } },
		{ { Open[1], Open[2] }, { 3090, 3000, 3180, 3270 } },
	};
	for (const auto& [Batch, Expected] : Cases)
	{
		EXPECT_EQ(GetSegmentStarts(Materialise(Batch)), Expected);
		// The effect has to end before the next case, which may use the same buildings again. Even
		// the batch without segments must come out of hiding.
		Advance(EffectSeconds);
		EXPECT_FALSE(Batch.ContainsByPredicate([](const AKRBuildable* Building) { return Building->IsHidden(); }));
	}
}

TEST_F(EffectActor, TheSplineStageFollowsTheGenericOneAtItsSpeed)
{
	struct FCase
	{
		float Speed;
		bool bDelay;
		double Start;
		double Duration;
	};
	FTestWorld& World = Open();
	for (const FCase& Case : { FCase{ 10.f, true, 1.2, 3.0 }, FCase{ 10.f, false, 0.0, 2.9 }, FCase{ 0.f, true, 1.2, 1.0 } })
	{
		AKRBuildable* const Belt = SpawnBeltRun(World, SlowBelt, FVector(500.0, 0.0, 0.0), { 2000.f })[0];
		Belt->SetBuiltWithRecipe(nullptr);
		const AKRBuildEffectActor* const Effect = Materialise({ Belt },
			[&Case](AKRBuildEffectActor& New)
			{
				New.splineBuildEffectSpeed = Case.Speed;
				New.mShouldDelayBelts = Case.bDelay;
			});

		// Materialise has already advanced 0.2 seconds, so the measured start counts from here and
		// not from the placing of the belt.
		const double Started = World->GetTimeSeconds();
		ASSERT_TRUE(AdvanceUntil([Effect] { return Effect->GetDidStartSplineEffect(); }));
		const double SplineStarted = World->GetTimeSeconds();
		EXPECT_NEAR(SplineStarted - Started, Case.Start, 0.2);
		Advance(0.5);
		// The belt runs from 500 to 2500. At speed 10 the reveal has covered about 550 units after
		// half a second, while speed 0 puts it at the far end at once.
		EXPECT_NEAR(Effect->GetTransformOnSplines(true).GetLocation().X, Case.Speed > 0.f ? 1050.0 : 2500.0, 100.0);
		ASSERT_TRUE(AdvanceUntil([Belt] { return !Belt->IsHidden(); }));
		// At speed 10 the 2000 units add about two seconds to the one second that speed 0 takes,
		// hence 3.0 against 1.0.
		EXPECT_NEAR(World->GetTimeSeconds() - SplineStarted, Case.Duration, 0.2);
	}
}

TEST_F(EffectActor, ABeltThatIsRevealedInOneStepGlowsWhole)
{
	const AKRBuildEffectActor* const Effect = Materialise({ SpawnBeltRun(Open(), SlowBelt, FVector::ZeroVector, { 50.f })[0] });
	ASSERT_TRUE(AdvanceUntil([Effect] { return Effect->GetDidStartSplineEffect(); }));
	// No later step could raise the value of a lone segment, so it has to be full as soon as the
	// stage starts.
	EXPECT_EQ(GetScalar(GetProxies<USplineMeshComponent>(Effect)[0], TEXT("Materialize")), 1.f);
}

TEST_F(EffectActor, TheCostIsThrownItemByItemUpToAboutTwoHundred)
{
	FTestWorld& World = Open();
	const AKRBuildEffectActor* const Effect = Build<AKRBuildableBeam>(World, TEXT("Beam"), FVector::ZeroVector, [](AKRBuildableBeam& Beam)
		{ Beam.SetLength(401.f); })->GetBuildEffectActor();
	// With this offset the checks fall at 0.175, 0.425, 0.675 and 0.925 seconds, one in each
	// quarter. A length of 401 just begins a second length, which makes 2 * 2 = 4 plates, one per
	// quarter.
	Advance(0.125, 0.025f);
	for (int32 NumThrown = 1; NumThrown <= 4; ++NumThrown)
	{
		Advance(0.05, 0.025f);
		EXPECT_EQ(Effect->itemsThrown, NumThrown) << "two plates for each length that is begun, spread over a second";
		Advance(0.2, 0.025f);
	}

	const AKRBuildable* const Beam = Build(World, TEXT("Beam"), FVector::ZeroVector);
	// No tick passes between these spawns, so the pillars join the beam's effect and raise its
	// cost. A share of 1/201 per throw shows the cap, and at most 30 items in the first second
	// show that so large a cost takes longer to throw.
	for (int32 Index = 0; Index < 100; ++Index)
	{
		Build(World, TEXT("Pillar"), FVector(300.0 * Index, 0.0, 0.0));
	}
	Advance(1.0);
	EXPECT_FLOAT_EQ(Beam->GetBuildEffectActor()->mMaterializeAmountPerThrow, 1.f / 201.f);
	EXPECT_LE(Beam->GetBuildEffectActor()->itemsThrown, 30);
	EXPECT_TRUE(AdvanceUntil([Beam] { return !Beam->IsHidden(); }, 10.0));
}

TEST_F(EffectActor, AnEffectEndsWithoutItsBuilderAndWithoutASplineSpeed)
{
	FTestWorld& World = Open();
	AActor* const Builder = World->SpawnActor<AActor>();
	const AKRBuildable* const Pillar = Build(World, TEXT("Pillar"), FVector::ZeroVector, [Builder](AKRBuildable& New) { New.PlayBuildEffects(Builder); });
	Pillar->GetBuildEffectActor()->splineBuildEffectSpeed = 0.f;
	Advance(0.3);
	Builder->Destroy();
	// Collecting garbage really frees the builder, so an effect that still relied on it would fail
	// within this test.
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	EXPECT_TRUE(AdvanceUntil([Pillar] { return !Pillar->IsHidden(); }, 2.5));
}

TEST_F(EffectActor, OneBuildingIsSweptUpwardsAndARowAlongItself)
{
	FTestWorld& World = Open();
	// Begin minus End holds both the direction and the length of the sweep, so one comparison
	// checks both.
	const auto GetSweep = [](const AKRBuildEffectActor* Effect)
	{
		const UMaterialInstanceDynamic* const Material = GetInstance(GetProxies(Effect)[0]);
		const FLinearColor Sweep = Material->K2_GetVectorParameterValue(TEXT("Begin")) - Material->K2_GetVectorParameterValue(TEXT("End"));
		return FVector(Sweep.R, Sweep.G, Sweep.B);
	};
	AKRBuildable* const Pillar = Build(World, TEXT("Pillar"), FVector::ZeroVector);
	AKRBuildEffectActor* const Single = Pillar->GetBuildEffectActor();
	// The tick separates the first pillar's effect from the one that the next two pillars share.
	Tick();
	Build(World, TEXT("Pillar"), FVector(0.0, 1000.0, 0.0));
	const AKRBuildEffectActor* const Row = Build(World, TEXT("Pillar"), FVector(0.0, 2000.0, 0.0))->GetBuildEffectActor();
	Advance(0.7);
	EXPECT_TRUE(GetSweep(Single).Equals(FVector(0.0, 0.0, 400.0), 0.1));
	// The row's centres lie at 1000 and 2000 and a pillar is 200 wide, so the row reaches from 900
	// to 2100, which is 1200 along Y.
	EXPECT_TRUE(GetSweep(Row).Equals(FVector(0.0, 1200.0, 0.0), 0.1));
	EXPECT_NEAR(Single->GetVolume(), 200.f * 200.f * 400.f / 2.f, 10.f);

	const UStaticMeshComponent* const Proxy = GetProxies(Single)[0];
	const UStaticMeshComponent* const Plane = FindComponent<UStaticMeshComponent>(Single, TEXT("Slice plane"));
	const float Progress = GetScalar(Proxy, TEXT("Materialize"));
	EXPECT_TRUE(Progress > 0.2f && Progress < 0.8f) << Progress;
	EXPECT_TRUE(Plane->IsVisible());
	// The plane marks the front of the reveal and has to follow the same progress as the material:
	// at 0.5 it stands 200 above the bottom.
	EXPECT_NEAR(Plane->GetComponentLocation().Z, Single->mActorBounds.Min.Z + 400.0 * Progress, 0.1);
	EXPECT_EQ(Proxy->CustomPrimitiveData, Pillar->GetCustomizationData_Native().Data);
	EXPECT_FALSE(Proxy->CastShadow || Proxy->IsCollisionEnabled());

	Advance(1.1);
	EXPECT_FALSE(Plane->IsVisible());
	EXPECT_EQ(GetScalar(Proxy, TEXT("Materialize")), 1.f);
	// The pillar is whole by now but still glows. The tolerance accepts 0.2 to 0.8, which rules
	// out both no glow and a full one.
	EXPECT_NEAR(GetScalar(Proxy, TEXT("HeatGlow")), 0.5f, 0.3f);
}

TEST_F(EffectActor, OnlyVisibleUntaggedMeshesGetProxies)
{
	FTestWorld& World = Open();
	AKRBuildable* const Building = SpawnBuilding(World, TEXT("Buildables/Build_Pillar"));
	UStaticMesh* const Mesh = LoadAsset<UStaticMesh>(TEXT("/Game/Buildables/SM_Pillar.SM_Pillar"));
	AddMesh<UStaticMeshComponent>(Building, FVector(100.0))->SetStaticMesh(Mesh);
	AddMesh<UStaticMeshComponent>(Building, FVector(200.0), TEXT("BuildEffectIgnore"))->SetStaticMesh(Mesh);
	AddMesh<UStaticMeshComponent>(Building, FVector(300.0), TEXT("CustomMaterial"))->SetStaticMesh(Mesh);
	AddMesh<UStaticMeshComponent>(Building, FVector(400.0));
	UStaticMeshComponent* const Invisible = AddMesh<UStaticMeshComponent>(Building, FVector(500.0));
	Invisible->SetStaticMesh(Mesh);
	Invisible->SetVisibility(false);
	// ForceIdle does not keep a mesh from getting a proxy; it only costs the proxy its animation
	// class.
	for (const FName Tag : { FName(), FName(TEXT("ForceIdle")) })
	{
		USkeletalMeshComponent* const Animated = AddMesh<USkeletalMeshComponent>(Building, FVector(600.0), Tag);
		Animated->SetSkeletalMesh(NewObject<USkeletalMesh>());
		Animated->SetAnimInstanceClass(UAnimInstance::StaticClass());
	}

	const AKRBuildEffectActor* const Effect = Materialise({ Building });
	const TArray<UStaticMeshComponent*> Static = GetProxies(Effect);
	// These are the building's own mesh and the one at 100. The others drop out for their tag, for
	// having no asset or for being invisible.
	ASSERT_EQ(Static.Num(), 2);
	EXPECT_EQ(Static[1]->GetComponentLocation(), FVector(100.0));
	const TArray<USkeletalMeshComponent*> Skeletal = GetProxies<USkeletalMeshComponent>(Effect);
	ASSERT_EQ(Skeletal.Num(), 2);
	EXPECT_TRUE(Skeletal[0]->GetAnimClass() && !Skeletal[1]->GetAnimClass());
}

TEST_F(EffectActor, EachSlotGetsItsDecalSwapInheritedOrFallbackMaterial)
{
	FTestWorld& World = Open();
	UMaterialInterface* const Painted = LoadAsset(TEXT("/Game/Customization/Looks.Mat_Painted"));
	UMaterialInterface* const Materialising = LoadAsset(TEXT("/Game/Effects/Looks.Mat_Materialise"));
	UMaterialInterface* const Dissolving = LoadAsset(TEXT("/Game/Effects/Looks.Mat_Dissolve"));
	UMaterialInstanceConstant* const Child = NewObject<UMaterialInstanceConstant>();
	Child->Parent = Painted;
	UMaterialInstanceDynamic* const Grandchild = UMaterialInstanceDynamic::Create(Child, nullptr);
	Grandchild->SetScalarParameterValue(TEXT("Wear"), 0.5f);
	UMaterialInstanceConstant* const OwnParent = NewObject<UMaterialInstanceConstant>();
	// A plain walk up the parents would never end on a material that is its own parent. The search
	// has to stop and use the fallback.
	OwnParent->Parent = OwnParent;
	const auto SetDecal = [&](AKRBuildEffectActor& New)
	{
		// Materialising is the decal material here and also the replacement for Painted. Slot 0
		// must become Dissolving, while slot 1 must stop at Materialising and not be swapped a
		// second time.
		New.mDecalMaterial = Materialising;
		New.mDecalBuildEffectMaterial = Dissolving;
	};

	UStaticMesh* const Mesh = NewObject<UStaticMesh>();
	for (UMaterialInterface* const Material : TArray<UMaterialInterface*>{ Materialising, Painted, Grandchild, OwnParent, nullptr })
	{
		Mesh->StaticMaterials.AddDefaulted_GetRef().MaterialInterface = Material;
	}
	AKRBuildable* const Building = SpawnBuilding(World, TEXT("Buildables/Build_Pillar"));
	AddMesh<UStaticMeshComponent>(Building, FVector::ZeroVector)->SetStaticMesh(Mesh);

	const FLogLines Log;
	const UStaticMeshComponent* const Proxy = GetProxies(Materialise({ Building }, SetDecal)).Last();
	UMaterialInterface* const Fallback = LoadAsset(TEXT("/Game/Effects/Looks.Mat_Fallback"));
	// Slot 2 finds its replacement two parents up, through Child to Painted, and still keeps its
	// own Wear of 0.5.
	const TArray<UMaterialInterface*> Expected = { Dissolving, Materialising, Materialising, Fallback, Fallback };
	for (int32 Slot = 0; Slot < Expected.Num(); ++Slot)
	{
		ASSERT_TRUE(GetInstance(Proxy, Slot)) << Slot;
		EXPECT_EQ(GetInstance(Proxy, Slot)->Parent, Expected[Slot]) << Slot;
	}
	EXPECT_EQ(GetInstance(Proxy, 2)->K2_GetScalarParameterValue(TEXT("Wear")), 0.5f);
	// One message is due for the material that is its own parent and one for the empty slot.
	EXPECT_EQ(Log.Count(TEXT("Failed to find remap material")), 2);
}
