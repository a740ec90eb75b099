/*
 * Checks the foliage removal subsystem's spatial queries against a plain loop over the server's
 * foliage instances, and how identifiers decide what may be picked or removed. The first test
 * computes its own answers from bounds and distances, asks the subsystem the same questions, and
 * removes the nearest plant before the next round. The other two tests pin down the filters of a
 * random pick and the identifier data of a mesh built by hand.
 */
#include "Engine/StaticMesh.h"
#include "FoliageFixture.h"
#include "World/KRFoliageResourceUserData.h"
#include "SeedOf.h"

class FoliageQueries : public FFoliageFixture
{
public:
	// The defaults stand for nothing found. MAX_dbl lets the first eligible instance win the
	// distance comparison.
	struct FFound
	{
		UHierarchicalInstancedStaticMeshComponent* Component = nullptr;
		int32 Instance = INDEX_NONE;
		double Distance = MAX_dbl;
	};

	// Body gets indices in ascending order within a component. It must not add or remove
	// instances, because the loop reads the count anew at every step and a removal can move
	// another plant to a visited index.
	void ForEachInstance(TFunctionRef<void(UHierarchicalInstancedStaticMeshComponent*, int32, const FTransform&)> Body)
	{
		for (UHierarchicalInstancedStaticMeshComponent* const Component : ComponentsOf(*Server))
		{
			for (int32 Instance = 0; Instance < Component->GetInstanceCount(); ++Instance)
			{
				Body(Component, Instance, TransformOf(Component, Instance));
			}
		}
	}
};

TEST_F(FoliageQueries, FindInARandomWoodWhatALoopOverAllInstancesFinds)
{
	AKRFoliageRemovalSubsystem& Removals = RemovalsOf(*Server);
	const TSubclassOf<UKRFoliageIdentifier> Pickupable = UKRFoliageIdentifier_Pickupable::StaticClass();
	FRandomStream Random(SeedOf(5));
	int32 NumLookedAt = 0;
	// Normally 150 rounds. If none of them had a plant to look at, the loop goes on to the first
	// that has, up to 1000, so that an unlucky seed does not fail the last check.
	for (int32 Round = 0; Round < 150 || (NumLookedAt == 0 && Round < 1000); ++Round)
	{
		const FVector Center(Random.FRandRange(1000.0, 9000.0), Random.FRandRange(1000.0, 9000.0), Random.FRandRange(0.0, 200.0));
		const float Radius = float(Random.FRandRange(50.0, 1200.0));
		// End lies exactly Radius away, so one length serves both the sphere query and the line of
		// sight.
		const FVector End = Center + Random.GetUnitVector() * Radius;

		TMap<UHierarchicalInstancedStaticMeshComponent*, TArray<int32>> InRange;
		int32 NumInRange = 0;
		FFound Nearest, LookedAt;
		ForEachInstance(
			[&](UHierarchicalInstancedStaticMeshComponent* Component, int32 Instance, const FTransform& Transform)
			{
				const FBoxSphereBounds Bounds = Component->GetStaticMesh()->GetBounds().TransformBy(Transform);
				const double Distance = FVector::Dist(Center, Transform.GetLocation());
				// The sphere around a plant at the edge of its wood reaches out of the bounds by which the wood is found.
				const bool bIsWoodNear = Component->Bounds.GetBox().Intersect(FBox::BuildAABB(Center, FVector(Radius)));
				// A plant is in range when its bounding sphere touches the query sphere. With a
				// Radius of 100 and a sphere of 30, an origin 130 away still counts.
				if (bIsWoodNear && FVector::Dist(Bounds.Origin, Center) <= Radius + Bounds.SphereRadius)
				{
					InRange.FindOrAdd(Component).Add(Instance);
					++NumInRange;
					// Being nearest is stricter than being in range: the location itself must lie
					// within Radius, not just the edge of the sphere. The comparison is strict, so
					// the earlier of two equally distant plants stays.
					if (Distance < Nearest.Distance && Distance <= Radius && AKRFoliageRemovalSubsystem::HasIdentifier(Component, nullptr))
					{
						Nearest = { Component, Instance, Distance };
					}
				}
				const FBox Box = Component->GetStaticMesh()->GetBoundingBox().TransformBy(Transform);
				// The box of a turned plant has corners that the sphere around it does not reach.
				const bool bIsWithinReach = FVector::Dist(Bounds.Origin, (Center + End) * 0.5) <= Radius * 0.5 + Bounds.SphereRadius;
				// A dot product of 0.8 allows about 37 degrees to either side of the line.
				const bool bIsAhead = ((End - Center).GetSafeNormal() | (Transform.GetLocation() - Center).GetSafeNormal()) >= 0.8;
				// A box that contains Center counts whatever the direction; otherwise the plant
				// must be ahead and the line must cross its box. The factor 1.1 admits a location
				// somewhat beyond End, such as 1050 for a Radius of 1000, as long as the box is
				// hit.
				if (bIsWithinReach && Distance < LookedAt.Distance && Distance < Radius * 1.1
					&& AKRFoliageRemovalSubsystem::HasIdentifier(Component, Pickupable)
					&& (Box.IsInsideOrOn(Center) || (bIsAhead && FMath::LineBoxIntersection(Box, Center, End, End - Center))))
				{
					LookedAt = { Component, Instance, Distance };
				}
			});

		TMap<UHierarchicalInstancedStaticMeshComponent*, TArray<int32>> Result;
		EXPECT_EQ(Removals.GetFoliageWithinRadius(Center, Radius, Result), NumInRange > 0);
		// The order of components is free, but the index arrays are compared element by element,
		// so the subsystem must list instances in ascending order too.
		EXPECT_TRUE(Result.OrderIndependentCompareEqual(InRange)) << Round;
		EXPECT_EQ(Removals.GetFoliageCountWithinRadius(Center, Radius), NumInRange);

		FFound Found;
		FVector Location;
		EProximityEffectTypes Category;
		EXPECT_EQ(Removals.GetClosestFoliage(Center, Radius, nullptr, Found.Component, Found.Instance, Location, Category), Nearest.Component != nullptr);
		EXPECT_TRUE(Found.Component == Nearest.Component && Found.Instance == Nearest.Instance) << Round;

		// Cleared so that the answer of the query before cannot pass for one of this query.
		Found = FFound();
		EXPECT_EQ(Removals.GetLookAtFoliage(Center, End, Pickupable, Found.Component, Found.Instance, Location), LookedAt.Component != nullptr);
		EXPECT_TRUE(Found.Component == LookedAt.Component && Found.Instance == LookedAt.Instance) << Round;
		NumLookedAt += LookedAt.Component != nullptr;

		if (Nearest.Component)
		{
			// The lookup must come before the removal, after which the index may belong to another
			// plant or to none.
			EXPECT_EQ(Removals.FindInstanceByTransform(TransformOf(Nearest.Component, Nearest.Instance), Nearest.Component), Nearest.Instance);
			Removals.RemoveFoliageInstance(Nearest.Component, Nearest.Instance); // The indices of later rounds have changed places.
		}
	}
	EXPECT_GT(NumLookedAt, 0);
}

// Mushrooms are wanted as well, yet an alder is expected in every round. More than ten different
// instances in fifty picks show that the choice varies and does not stick to the nearest tree.
TEST_F(FoliageQueries, ARandomPickKeepsToTheWantedTypesAndIdentifiers)
{
	AKRFoliageRemovalSubsystem& Removals = RemovalsOf(*Server);
	UHierarchicalInstancedStaticMeshComponent* Component = nullptr;
	int32 Instance = INDEX_NONE;
	FVector Location;
	EProximityEffectTypes Category;
	TSet<int32> Picked;
	for (int32 Round = 0; Round < 50; ++Round)
	{
		// A failure ends the test here, since the lines below use Component.
		ASSERT_TRUE(Removals.GetFoliageAroundLocationOfGivenTypes(FVector(5000, 5000, 0), 3000.f, nullptr,
			{ EProximityEffectTypes::PET_Tree, EProximityEffectTypes::PET_Mushroom }, Component, Instance, Location, Category));
		EXPECT_EQ(Component, Near(*Server, TEXT("Alder")));
		EXPECT_EQ(Category, EProximityEffectTypes::PET_Tree);
		EXPECT_EQ(Location, LocationOf(Component, Instance));
		Picked.Add(Instance);
	}
	EXPECT_GT(Picked.Num(), 10);
	// Trees stand within this radius, but none with the wanted identifier. An empty list of types,
	// as in the call after this one, finds nothing rather than everything.
	EXPECT_FALSE(Removals.GetFoliageAroundLocationOfGivenTypes(FVector(5000, 5000, 0), 3000.f, UKRFoliageIdentifier_Pickupable::StaticClass(),
		{ EProximityEffectTypes::PET_Tree }, Component, Instance, Location, Category));
	EXPECT_FALSE(Removals.GetFoliageAroundLocationOfGivenTypes(FVector(5000, 5000, 0), 3000.f, nullptr, {}, Component, Instance, Location, Category));
}

TEST_F(FoliageQueries, AMeshWithoutIdentifiersCanBePickedByHandAndClearedByBuildings)
{
	UStaticMesh* const Mesh = NewObject<UStaticMesh>();
	// A null class asks for any identifier. Without user data the mesh does not even pass that.
	EXPECT_FALSE(UKRFoliageResourceUserData::MeshHasIdentifier(Mesh, nullptr));
	UKRFoliageResourceUserData* const Data = NewObject<UKRFoliageResourceUserData>(Mesh);
	Mesh->AssetUserData = { Data };
	// NewObject does not call PostLoad, which the engine runs for loaded objects, so the test does
	// it before it asks for the identifiers.
	Data->PostLoad();
	EXPECT_TRUE(UKRFoliageResourceUserData::MeshHasIdentifier(Mesh, nullptr));
	EXPECT_TRUE(UKRFoliageResourceUserData::MeshHasIdentifier(Mesh, UKRFoliageIdentifier_RemovableByBuildings::StaticClass()));
	EXPECT_FALSE(UKRFoliageResourceUserData::MeshHasIdentifier(Mesh, UKRFoliageIdentifier_Chainsawable::StaticClass()));
	EXPECT_TRUE(AKRFoliageRemovalSubsystem::IsRemovable(Type(TEXT("Alder"))));
	EXPECT_FALSE(AKRFoliageRemovalSubsystem::IsRemovable(Type(TEXT("Sedge"))));
}
