/*
 * Lets a builder on a client preview, drag out and build architecture pieces, and compares what
 * the server then has with what the preview showed. Two guns belong to the same builder: Hand on
 * the client, which aims and requests, and Gun on the server, which receives and pays. A floor is
 * put up on the server and has to reach the client before Hand can aim at it. The preview is read
 * before the request is sent. Pieces are looked up both as lightweights and as actors, so a test
 * need not know which of the two a class becomes.
 */
#include "ArchitectureFixture.h"
#include "Buildables/KRBuildableFoundation.h"
#include "Buildables/KRBuildableLadder.h"
#include "Buildables/KRBuildableRoad.h"
#include "Buildables/KRRoadConnectionComponent.h"
#include "Builders.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "EngineUtils.h"
#include "Equipment/KRBuildGunDismantle.h"
#include "Factory/KRFactoryCustomizationDescriptor.h"
#include "FindActor.h"
#include "Hologram/KRRoadHologram.h"
#include "Hologram/KRWallHologram.h"
#include "Math/RandomStream.h"
#include "Progression/KRRecipeManager.h"
#include "SeedOf.h"

namespace
{
	const FVector Up(0, 0, 1);

	/** The builder is on a client. */
	class Building : public FArchitectureFixture
	{
	public:
		// The members are set up before this body runs, so the client has already joined and the
		// server has a player controller to equip.
		Building()
		{
			Equip(Server->GetFirstPlayerController());
			Gun->GetBuilderInventory()->Resize(40);
			Gun->GetBuilderInventory()->AddStack(FInventoryStack(3000, Clay), true);
			// The client's gun arrives by replication, and its instigator and owner may come later
			// than the gun itself. Tests need all three.
			AdvanceUntil([&] { return (Hand = FindActor<ATestBuildGun>(Client)) && Hand->GetInstigator() && Hand->GetOwner(); }, 5);
		}

		/** Builds a lightweight piece on the server, and returns its temporary on the client. */
		AKRBuildable* ErectForClient(const FString& Name, const FVector& Location, double Yaw = 0)
		{
			const AKRBuildable* const Piece = Erect(Name, Location, Yaw);
			UClass* const Class = Piece->GetClass();
			const int32 Index = Piece->GetLightweightRuntimeIndex();
			// The piece has the same index in both worlds, but a temporary can be made on the
			// client only once the data is there.
			EXPECT_TRUE(AdvanceUntil([&] { return LightweightsOf(Client).FindValidLightweight(Class, Index) != nullptr; }, 10));
			return TemporaryOf(Client, Class, Index);
		}

		void Build()
		{
			Hand->RequestBuild();
			// Gives the request time to reach the server and the new pieces time to come back.
			Advance(0.3);
		}

		int32 CountClay() const { return Gun->GetBuilderInventory()->GetNumItems(Clay); }

		FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
		UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
	};

	/** Returns the transforms of all pieces of a class, whether they are lightweights or actors. */
	TArray<FTransform> FindPieces(UWorld* World, UClass* Class)
	{
		TArray<FTransform> Pieces;
		for (const FRuntimeBuildableInstanceData& Lightweight : FindLightweights(World, Class))
		{
			// The array can hold entries that are no longer valid, and those are not pieces.
			if (Lightweight.IsValid())
			{
				Pieces.Add(Lightweight.Transform);
			}
		}
		for (const AKRBuildable* Actor : AKRBuildableSubsystem::Get(World)->GetAllBuildables())
		{
			// The class has to match exactly, so a variant is not counted as the wall it stands
			// for.
			if (Actor->GetClass() == Class && !Actor->GetIsDismantled())
			{
				Pieces.Add(Actor->GetActorTransform());
			}
		}
		return Pieces;
	}

	/** Returns where the preview shows pieces: at the hologram, and at each instance of the twin of its first mesh. */
	TArray<FTransform> ReadPreview(const AKRHologram* Hologram)
	{
		// An instanced mesh is a static mesh as well, so the type has to be compared both ways to
		// tell the plain mesh from its twin.
		const auto FindMesh = [Hologram](bool bInstanced)
		{
			return *TInlineComponentArray<UStaticMeshComponent*>(Hologram).FindByPredicate([&](const UStaticMeshComponent* Mesh)
				{ return Mesh->ComponentHasTag(AKRHologram::HOLOGRAM_MESH_TAG) && Mesh->IsA<UInstancedStaticMeshComponent>() == bInstanced; });
		};
		TArray<FTransform> Pieces = { Hologram->GetActorTransform() };
		const auto* const Twin = CastChecked<UInstancedStaticMeshComponent>(FindMesh(true));
		// The number of pieces found so far, less the hologram itself, is the index of the next
		// instance. The call returns false past the last one and ends the loop.
		for (FTransform Instance; Twin->GetInstanceTransform(Pieces.Num() - 1, Instance, true);)
		{
			// The mesh may sit off the hologram's origin, so only its distance to the instance
			// counts. With the hologram at X 1000, its mesh at 1050 and an instance at 1850, the
			// copy stands at 1800.
			Pieces.Emplace(Hologram->GetActorQuat(), Hologram->GetActorLocation() + Instance.GetLocation() - FindMesh(false)->GetComponentLocation());
		}
		return Pieces;
	}

	bool AreSamePieces(const TArray<FTransform>& Built, const TArray<FTransform>& Shown)
	{
		const auto IsMissing = [&](const FTransform& Piece)
		{ return !Built.ContainsByPredicate([&](const FTransform& Other) { return Other.Equals(Piece, 0.01); }); };
		// The order does not matter. Equal numbers are needed as well, or additional pieces would
		// go unnoticed.
		return Built.Num() == Shown.Num() && !Shown.ContainsByPredicate(IsMissing);
	}

	/** Returns the clay that dismantling all pieces of a class gives back. */
	int32 CountRefund(UWorld* World, UClass* Class, UClass* Clay)
	{
		TArray<const AKRBuildable*> Pieces(AKRBuildableSubsystem::Get(World)->GetAllBuildables());
		for (int32 Index = 0; Index < FindLightweights(World, Class).Num(); ++Index)
		{
			// The refund is asked of an actor, so each lightweight needs its temporary.
			Pieces.Add(FArchitectureFixture::TemporaryOf(World, Class, Index));
		}

		int32 Num = 0;
		for (const AKRBuildable* Piece : Pieces)
		{
			TArray<FInventoryStack> Refund;
			if (Piece->GetClass() == Class)
			{
				IKRDismantleInterface::Execute_GetDismantleRefund(Piece, Refund, false);
			}
			for (const FInventoryStack& Stack : Refund)
			{
				Num += Stack.Item.ItemClass == Clay ? Stack.NumItems : 0;
			}
		}
		return Num;
	}

	/** Has the server dismantle all pieces of a class in one request of the builder. */
	void DismantleAll(UWorld* Server, const FTestBuilder& Builder, UClass* Class)
	{
		TArray<AActor*> Actors(AKRBuildableSubsystem::Get(Server)->GetAllBuildables());
		Actors.RemoveAll([Class](const AActor* Actor) { return Actor->GetClass() != Class; });
		// Lightweights have no actors to list and are named by class and index instead.
		FDismantleLightweightBundle Lightweights{ Class };
		for (int32 Index = 0; Index < FindLightweights(Server, Class).Num(); ++Index)
		{
			Lightweights.RemovalIndices.Add(Index);
		}
		// The cast requires that the builder's gun on the server is already in its dismantle
		// state.
		CastChecked<UKRBuildGunStateDismantle>(Builder.ServerGun().GetCurrentState())->Server_DismantleActors(Actors, { Lightweights });
	}

	/** Lists the meshes that a hologram draws by their number of instances and their transform, which tells the sample walls apart. */
	FString DescribeMeshes(const AKRHologram* Hologram)
	{
		TArray<FString> Meshes;
		for (const UStaticMeshComponent* Mesh : TInlineComponentArray<UStaticMeshComponent*>(Hologram))
		{
			const auto* const Twin = Cast<UInstancedStaticMeshComponent>(Mesh);
			// A plain mesh counts as one. A twin without instances draws nothing and is left out
			// below.
			const int32 Num = Twin ? Twin->GetInstanceCount() : 1;
			if (Mesh->ComponentHasTag(AKRHologram::HOLOGRAM_MESH_TAG) && Num > 0)
			{
				// The transform is relative to the parent, so holograms in different places can be
				// compared.
				Meshes.Add(FString::Printf(TEXT("%d %s %s"), Num, *GetNameSafe(Mesh->GetStaticMesh()), *Mesh->GetRelativeTransform().ToString()));
			}
		}
		// The components can come in a different order in each world.
		Meshes.Sort();
		return FString::Join(Meshes, TEXT(", "));
	}
}

TEST_F(Building, RandomZoopsAreBuiltAsShownAndDismantlingThemRestoresTheInventory)
{
	const int32 ClayBefore = CountClay();
	// All the random choices come from this one stream, so a seed repeats the whole run.
	FRandomStream Random(SeedOf(7));
	FVector Place = Aloft;
	TMap<UClass*, TArray<FTransform>> Shown;
	int32 NumZooped = 0;
	for (const FString Piece : { TEXT("Slab"), TEXT("HalfSlab"), TEXT("PileDeck"), TEXT("SolidSlab"), TEXT("Ramp"), TEXT("Wall"), TEXT("LeaningWall"),
			 TEXT("RampWall"), TEXT("Fence"), TEXT("Walkway"), TEXT("RisingWalkway"), TEXT("Pillar"), TEXT("SupportPillar") })
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(*Piece));
		UClass* const Class = LoadPiece(TEXT("Build_"), Piece);
		for (int32 Run = 0; Run < 3; ++Run)
		{
			// Each run gets its own floor 8000 above the last one, out of reach of earlier pieces.
			AKRBuildable* const Floor = ErectForClient(TEXT("GreatSlab"), Place += Up * 8000, Random.FRandRange(-180.0, 180.0));
			// The last of the three runs is dragged upwards for the pieces whose names end in
			// Slab.
			AKRHologram* const Hologram = Hold(Piece, Run == 2 && Piece.EndsWith(TEXT("Slab")) ? TEXT("VerticalZoop") : TEXT("Zoop"));
			Hologram->SetScrollRotateValue(Random.RandRange(-180, 180));
			Aim(HitOn(Floor, FVector(700, Random.FRandRange(-500.0, 500.0), 50), Up));
			// The first click only fixes the place. It returns false because the drag is still to
			// come.
			ASSERT_FALSE(Click());
			// The height of the drag lies between -800 and 1600, so it leans upwards but can also
			// go down.
			const FVector Drag = Random.GetUnitVector() * FVector(3000, 3000, 1200) + Up * 400;
			AimThrough(Hologram->GetActorLocation() + Drag, Hologram->GetActorTransform().TransformPosition(FVector(6000, 1000, 6000)));

			// Read before building, while the hologram still shows the row. Earlier runs stay
			// standing, so the lists of a class grow together.
			Shown.FindOrAdd(Class).Append(ReadPreview(Hologram));
			Build();
			EXPECT_TRUE(AreSamePieces(FindPieces(Server, Class), Shown[Class]));
		}
		// Three runs without any drag would give three pieces. A fourth proves that at least one
		// run was drawn out.
		NumZooped += Shown[Class].Num() > 3; // More pieces than runs.
	}
	EXPECT_GE(NumZooped, 10);

	CloseWorld(Client);
	FTestWorld& Loaded = Restart(Server);
	// Joins under the same name as the client that was closed.
	const FTestBuilder Ada(*this, Loaded, OpenClient(Loaded, TEXT("?Name=Ada")), Site);
	Ada.ServerCharacter->GetInventory()->Resize(40);
	Ada.Keys.Tap(EKeys::X);
	ASSERT_TRUE(AdvanceUntil([&] { return Ada.ServerGun().IsInState(EBuildGunState::BGS_DISMANTLE); }, 5));
	// Shows that building did cost something. Otherwise the equal amounts at the end would prove
	// nothing.
	EXPECT_LT(Ada.Count(TEXT("Items/Desc_Clay")), ClayBefore);

	for (const auto& [Class, Pieces] : Shown)
	{
		// Compares the loaded pieces with the previews from before the restart.
		EXPECT_TRUE(AreSamePieces(FindPieces(Loaded, Class), Pieces));
		DismantleAll(Loaded, Ada, Class);
	}
	Advance(1.0);
	// The great slabs were put up without the builder's clay and are not dismantled, so they do
	// not change the sum.
	EXPECT_EQ(Ada.Count(TEXT("Items/Desc_Clay")), ClayBefore);
	for (const auto& [Class, Pieces] : Shown)
	{
		EXPECT_EQ(FindPieces(Loaded, Class).Num() + FindPieces(Ada.World, Class).Num(), 0) << TCHAR_TO_UTF8(*Class->GetName());
	}
}

TEST_F(Building, ARowIsDraggedOutWithTheKeys)
{
	const FTestBuilder Bo(*this, Server, OpenClient(Server, TEXT("?Name=Bo")), Site);
	Bo.Give(TEXT("Items/Desc_Clay"), 100);
	// The server has to know the recipe before Bo can choose it.
	AKRRecipeManager::Get(Server)->AddAvailableRecipe(ArchitectureRecipe(TEXT("Slab")));
	Bo.Choose(TEXT("Architecture/Recipe_Slab"));
	Bo.Gun().SetCurrentBuildGunMode(LoadContentClass(TEXT("Hologram/BuildMode_Zoop")));
	Bo.LookAt(Site + FVector(1000, 0, 0));
	Bo.Click();
	Bo.LookAt(Site + FVector(1000, 2400, 0));
	const TArray<FTransform> Preview = ReadPreview(Bo.Hologram());
	Bo.Click();
	Advance(0.3);

	// A slab is 800 wide, so 2400 to the side adds three to the first one. At 5 clay each, the
	// four cost 20.
	EXPECT_EQ(Preview.Num(), 4);
	EXPECT_TRUE(AreSamePieces(FindPieces(Server, ArchitectureClass(TEXT("Slab"))), Preview));
	EXPECT_EQ(Bo.Count(TEXT("Items/Desc_Clay")), 100 - 4 * 5);
}

TEST_F(Building, AColumnOfPillarsKeepsItsLightweightTargetWhenTheTemporaryIsCulled)
{
	// The slab's origin lies beyond the converter of a pillar at its corner.
	AKRBuildable* const Floor = ErectForClient(TEXT("GreatSlab"), Aloft);
	const AKRHologram* const Hologram = Hold(TEXT("Pillar"), TEXT("Zoop"));
	// The hit is on the side of the great slab, near its corner.
	Aim(HitOn(Floor, FVector(800, 700, 0), FVector(1, 0, 0)));
	ASSERT_FALSE(Click());

	// Removes the temporary between the click and the request, so the hologram can no longer rely
	// on the actor that it was aimed at.
	LightweightsOf(Client).RemoveTemporaryBuildableForInstanceIndex(Floor->GetClass(), 0);
	AimThrough(Hologram->GetActorLocation() + FVector(800, 0, 0), Hologram->GetActorLocation() + Up * 1000);
	Build();
	// A pillar is 400 long, so a drag of 800 adds two to the first.
	EXPECT_EQ(FindPieces(Server, LoadPiece(TEXT("Build_"), TEXT("Pillar"))).Num(), 3);
}

TEST_F(Building, ForgedCountsBuildNoMoreThanTheClassAllowsAndArePaidInFull)
{
	// A foundation that cannot be stacked has no vertical zoop.
	ChangeDefaults<AKRBuildableFoundation>(ArchitectureClass(TEXT("HalfSlab")))->mDisableSnapOn.Top = true;

	// The counts are additional pieces for each axis, and an axis that the class does not use is
	// ignored. The wall takes 2 + 1 along its length and at most 9 + 1 in height, which is 30. The
	// half slab ignores its 9 upwards and gives 2 + 1, and the ramp wall gives 3 + 1 for -3.
	// MIN_int32 is included because its positive counterpart does not fit into an int32.
	const std::tuple<const TCHAR*, const TCHAR*, FIntVector, int32> Cases[] = {
		{ TEXT("HalfSlab"), TEXT("mDesiredZoop"), { 2, 0, 9 }, 3 },
		{ TEXT("Slab"), TEXT("mDesiredZoop"), { 4, MIN_int32, 7 }, 10 },
		{ TEXT("Ramp"), TEXT("mDesiredZoop"), { MAX_int32, -2, 9 }, 12 },
		{ TEXT("Wall"), TEXT("mDesiredZoop"), { 9, 2, 1000 }, 30 },
		{ TEXT("RampWall"), TEXT("mDesiredZoop"), { 9, -3, 9 }, 4 },
		{ TEXT("Fence"), TEXT("mDesiredZoop"), { 9, 50, -9 }, 10 },
		{ TEXT("Walkway"), TEXT("mDesiredZoop"), { 5, 3, 9 }, 6 },
		{ TEXT("CornerWall"), TEXT("mDesiredZoop"), { 9, 9, 9 }, 1 },
		{ TEXT("Stair"), TEXT("mDesiredZoop"), { 9, 9, 9 }, 1 },
		{ TEXT("Pillar"), TEXT("mCurrentZoop"), { MIN_int32, 0, 0 }, 6 },
		{ TEXT("Ladder"), TEXT("mTargetSegmentHeight"), { MIN_int32, 0, 0 }, 1 },
	};
	FVector Place = Aloft;
	for (const auto& [Piece, Property, Count, NumBuilt] : Cases)
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(Piece));
		AKRBuildable* const Floor = ErectForClient(TEXT("GreatSlab"), Place += Up * 8000);
		AKRHologram* const Hologram = Hold(Piece);
		Aim(HitOn(Floor, FVector(700, 0, 50), Up));
		// Writes the count past the limits of the client's own preview. Factory buildings keep
		// three axes, while pillars and ladders keep a single number.
		Hologram->IsA<AKRFactoryBuildingHologram>() ? SetValue(Hologram, Property, Count) : SetValue(Hologram, Property, Count.X);

		const int32 ClayBefore = CountClay();
		Build();
		UClass* const Class = LoadPiece(TEXT("Build_"), Piece);
		EXPECT_EQ(FindPieces(Server, Class).Num(), NumBuilt);
		// The refund follows from what now stands, so it has to equal the price for the limited
		// number of pieces and not for the requested one.
		EXPECT_EQ(ClayBefore - CountClay(), CountRefund(Server, Class, Clay));
	}
	// The ladder remains one building, and its height is what is limited.
	EXPECT_EQ(FindActor<AKRBuildableLadder>(Server)->GetNumSegments(), 20);
}

TEST_F(Building, WallsFollowARampInTheVariantShownWhereverTheServerAims)
{
	FVector Place = Aloft;
	for (const auto& [Scroll, Variant] : { std::pair(0, TEXT("RampWall")), { -1, TEXT("RampParapet") } })
	{
		AKRBuildable* const Ramp = ErectForClient(TEXT("Ramp"), Place += Up * 8000, 30);
		const FTransform Frame = Ramp->GetActorTransform();
		// The server's own hologram aims somewhere else, at a place without a ramp. The variant
		// therefore has to come with the client's request.
		Gun->Hold(TEXT("Architecture/Recipe_Wall"));
		Gun->AimAt(Site);

		AKRWallHologram* const Hologram = Hold<AKRWallHologram>(TEXT("Wall"), TEXT("Zoop"));
		Aim(HitOn(Ramp, FVector(0, 400, 0), FVector(0, 1, 0)));
		Hologram->Scroll(Scroll);
		// The scroll changes the variant in the next frame.
		Aim(HitOn(Ramp, FVector(0, 400, 0), FVector(0, 1, 0)));
		EXPECT_EQ(Hologram->GetBuildClass().Get(), ArchitectureClass(Variant));
		Click();
		// The place is fixed by now, so this scroll must not change the variant any more.
		Hologram->Scroll(1);
		// One more along the row and one more in height make two by two walls.
		Hologram->SetZoopAmount(FIntVector(0, 1, 1));
		const TArray<FTransform> Preview = ReadPreview(Hologram);
		Build();

		const TArray<FTransform> Walls = FindPieces(Server, ArchitectureClass(Variant));
		EXPECT_TRUE(AreSamePieces(Walls, Preview));
		ASSERT_EQ(Walls.Num(), 4);
		EXPECT_TRUE(IsNear(Frame.InverseTransformPosition(Walls[1].GetLocation()), FVector(-800, 400, 100))) << "The row climbs with the ramp.";
	}

	// A variant is sampled as the wall that was chosen.
	AKRBuildable* const Sloped = TemporaryOf(Server, ArchitectureClass(TEXT("RampWall")), 0);
	// The wall's recipe is not available yet. Once it is, the answer changes, although nothing was
	// done for a recipe of the variant.
	EXPECT_FALSE(Sloped->CanBeSampled());
	AKRRecipeManager::Get(Server)->AddAvailableRecipe(ArchitectureRecipe(TEXT("Wall")));
	EXPECT_TRUE(Sloped->CanBeSampled());

	// Now it is the server that aims at the side of a ramp.
	AKRBuildable* const Ramp = ErectForClient(TEXT("Ramp"), Place += Up * 8000);
	AKRHologram* const Hologram = Hold(TEXT("Wall"));
	Aim(HitOn(Ramp, FVector(0, 400, 0), FVector(0, 1, 0)));
	// The server's hologram takes on the state of this message. The request that follows is for a
	// plain wall and has to replace it.
	ASSERT_TRUE(Gun->Receive(Hand->MakeMessage()));
	Aim(HitOn(Ramp, FVector(400, 0, 0), FVector(1, 0, 0)));
	EXPECT_EQ(Hologram->GetBuildClass().Get(), ArchitectureClass(TEXT("Wall")));
	Build();
	EXPECT_EQ(FindPieces(Server, ArchitectureClass(TEXT("Wall"))).Num(), 1);
}

TEST_F(Building, OtherPlayersSeeTheVariantOfAWallWithItsCopies)
{
	FTestWorld& Watcher = OpenClient(Server, TEXT("?Name=Bo"));
	auto* const Hologram = CastChecked<AKRWallHologram>(Gun->Hold(TEXT("Architecture/Recipe_Wall")));
	TSet<FString> Looks;
	const auto ExpectWatcherSeesIt = [&](const FVector& Point, const FVector& Normal, int32 NumCopies)
	{
		// Every new look raises the next ramp by 2000, so a wall always meets a ramp of its own.
		RunHologramFrame(*Hologram, HitOn(Erect(TEXT("Ramp"), Aloft + Up * 2000 * Looks.Num()), Point, Normal), Gun->GetBuilderInventory());
		Hologram->SetZoopAmount(FIntVector(0, NumCopies, 0));
		// Gives the variant and the number of copies time to reach the watcher.
		Advance(0.5);
		const AKRWallHologram* const Seen = FindActor<AKRWallHologram>(Watcher);
		ASSERT_TRUE(Seen);
		EXPECT_EQ(DescribeMeshes(Seen), DescribeMeshes(Hologram));
		Looks.Add(DescribeMeshes(Seen));
	};
	ExpectWatcherSeesIt(FVector(400, 0, 0), FVector(1, 0, 0), 0);
	ExpectWatcherSeesIt(FVector(0, 400, 0), FVector(0, 1, 0), 0);
	Hologram->Scroll(1);
	ExpectWatcherSeesIt(FVector(0, 400, 0), FVector(0, 1, 0), 2);
	ExpectWatcherSeesIt(FVector(400, 0, 0), FVector(1, 0, 0), 2);
	// If two looks were the same, the comparison could pass without the watcher having received
	// the change.
	EXPECT_EQ(Looks.Num(), 4);
}

TEST_F(Building, AWallReplacesAnotherInPlaceAndKeepsOnlyItsPaint)
{
	UClass* const Glazed = ArchitectureClass(TEXT("GlazedWall"));
	ErectForClient(TEXT("GlazedWall"), Aloft, 30);
	FFactoryCustomizationData Paint;
	Paint.SwatchDesc = LoadContentClass(TEXT("Customization/Swatch_Slot5"));
	Paint.PatternDesc = LoadContentClass(TEXT("Customization/Pattern_Chevrons"));
	LightweightsOf(Server).SetCustomizationDataOnInstance(Glazed, Paint, 0);

	// A wall is not replaced by its own class, nor without guidelines. The case that does replace
	// comes last, because the rest of the test goes on with its hologram.
	for (const auto& [Piece, bGuidelines, bReplaces] :
		{ std::tuple(TEXT("GlazedWall"), true, false), { TEXT("Wall"), false, false }, { TEXT("Wall"), true, true } })
	{
		AKRHologram* const Hologram = Hold(Piece, TEXT("Zoop"));
		Hologram->SetSnapToGuideLines(bGuidelines);
		Hologram->SetScrollRotateValue(120);
		Hand->AimAt(Aloft + Up * 300, Aloft + FVector(1000, 0, 300));
		EXPECT_EQ(Hologram->GetUpgradedActor() != nullptr, bReplaces);
		// A replacement needs no second step, so one click completes it even in the zoop mode.
		EXPECT_EQ(Click(), bReplaces);
	}

	// The preview stays in that place, too.
	Hand->GetHologram()->LockHologramPosition(true);
	EXPECT_FALSE(Hand->GetHologram()->CanNudgeHologram());

	// Neither a place nor copies that the client adds reach the new wall.
	Hand->GetHologram()->SetActorLocation(Site);
	SetValue(Hand->GetHologram(), TEXT("mDesiredZoop"), FIntVector(0, 3, 0));
	Build();
	EXPECT_TRUE(FindPieces(Server, Glazed).IsEmpty());
	const auto Walls = FindLightweights(Server, ArchitectureClass(TEXT("Wall")));
	ASSERT_EQ(Walls.Num(), 1);
	// The old place is kept. The yaw of -150 is the old 30 turned by half a turn, which leaves the
	// wall in the same plane.
	EXPECT_TRUE(Walls[0].Transform.Equals(FTransform(FRotator(0, -150, 0), Aloft), 0.01));
	// The colour is carried over from the old wall and the pattern is not.
	EXPECT_EQ(Walls[0].CustomizationData.SwatchDesc, Paint.SwatchDesc);
	EXPECT_FALSE(Walls[0].CustomizationData.PatternDesc);
}

TEST_F(Building, ALadderThatWasDraggedDownNeedsNoFloorOnTheServer)
{
	Hold(TEXT("Ladder"));
	Hand->AimAt(Site);
	Click();
	// The point is below the ground, so the bottom of the ladder ends where no floor can be found.
	AimThrough(Site - Up * 450, Site + FVector(1000, 0, 200));
	Build();
	// The 450 are rounded to 500, and the building's origin is at the lower end.
	const auto* const Ladder = FindBuildingAt<AKRBuildableLadder>(Server, Site - Up * 500);
	ASSERT_TRUE(Ladder);
	EXPECT_EQ(Ladder->GetNumSegments(), 6);
}

TEST_F(Building, ARoadContinuesWithoutAKinkAndIsLimitedInLength)
{
	// Starts at the builder's feet, so the first points are near him. Only X and Y come from his
	// location.
	const FVector Start = FVector(0, 0, 30) + Hand->GetInstigator()->GetActorLocation() * FVector(1, 1, 0);
	const FVector Points[] = { Start, Start + FVector(2000, 0, 0), Start + FVector(4000, 1500, 100), Start + FVector(4000, 4000, 0) };
	const AKRBuildableRoad* Previous = nullptr;
	for (int32 Index = 0; Index < 3; ++Index)
	{
		Hold(TEXT("Road"));
		// From the second road on, the aim misses the end of the previous one by 250. The road
		// must begin at that end all the same, which the lookup at the exact point below confirms.
		Aim(HitOn(nullptr, Points[Index] + (Previous ? FVector(150, -200, 0) : FVector::ZeroVector), Up));
		ASSERT_FALSE(Click());
		Aim(HitOn(nullptr, Points[Index + 1], Up));
		Aim(HitOn(nullptr, Points[Index + 1], Up));
		ASSERT_TRUE(Click());
		Build();
		// The next road can only snap to this one once the client has it.
		ASSERT_TRUE(AdvanceUntil([&] { return FindBuildableAt(Client, Points[Index]) != nullptr; }, 5));

		const auto* const Road = FindBuildingAt<AKRBuildableRoad>(Server, Points[Index]);
		EXPECT_TRUE(IsNear(Road->mConnection1->GetComponentLocation(), Points[Index + 1]));
		// The connections point out of their roads, so at a smooth joint they are opposite. They
		// are stretched to 100 because the comparison is made for locations, and unit vectors
		// would hide an error in the angle.
		EXPECT_TRUE(!Previous || IsNear(Road->mConnection0->GetForwardVector() * 100, Previous->mConnection1->GetForwardVector() * -100));
		Previous = Road;
	}

	// The permitted length ends between 99000 and 101000. A road without length is refused as
	// well, and so is one whose length is beyond any sensible range.
	for (const auto& [Length, Reasons] :
		{ std::pair(99000.0, TEXT("")), { 0.0, TEXT("InvalidPlacement") }, { 101000.0, TEXT("InvalidPlacement") }, { 1e30, TEXT("InvalidPlacement") } })
	{
		AKRHologram* const Hologram = Hold(TEXT("Road"));
		Aim(HitOn(nullptr, Aloft, Up));
		const FVector End(Length, 0, 0);
		// Sets a straight spline directly, since its end is too far away to be aimed at.
		SetValue(Hologram, TEXT("mSplineData"), TArray<FSplinePointData>({ { FVector::ZeroVector, End }, { End, End } }));
		// Only the message is passed on and nothing is built, so the reasons can be read from the
		// server's hologram.
		ASSERT_TRUE(Gun->Receive(Hand->MakeMessage()));
		EXPECT_EQ(ReasonsOf(Gun->GetHologram()), Reasons);
	}
}
