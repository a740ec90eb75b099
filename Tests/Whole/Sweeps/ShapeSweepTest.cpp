/*
 * Builds the classes that have a recipe, and measures by traces, overlaps and bounds whether they
 * fit the rules of play: floors join up, walls fill their place, doors can be passed, stacked
 * pieces touch, and no part hangs loose. The fixture spreads the buildings over a grid in the air,
 * and holds the build gun whose hologram tells where a piece snaps. Equip has to come before Aim,
 * Add and Walk, since all three go through Gun. The last test builds nothing, and compares the
 * sockets of tools with the bodies of a player.
 */
#include "Buildables/KRBuildableCornerWall.h"
#include "Buildables/KRBuildableDoor.h"
#include "Buildables/KRBuildableFoundation.h"
#include "Buildables/KRBuildableStair.h"
#include "Buildables/KRBuildableWalkway.h"
#include "Buildables/KRBuildableWall.h"
#include "Buildables/KRConnectionComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/SkeletalMeshComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Containers/StringConv.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Engine/StaticMesh.h"
#include "Engine/World.h"
#include "Equipment/KREquipment.h"
#include "Equipment/KREquipmentChild.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "GameFramework/PlayerController.h"
#include "Hologram/KRBuildableHologram.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Progression/KRRecipe.h"
#include "Railroad/KRTrainPlatformConnection.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "SweepFixture.h"
#include "TestBuildGun.h"
#include "UObject/Package.h"
#include "ValueOf.h"

/** Holds the meshes and numbers of all that players build and hold against the rules by which it is used. */
class Shapes : public FSweepFixture
{
public:
	/** Parts and ports that are nearer than this belong together. */
	static constexpr double Reach = 24.0;

	Shapes()
	{
		// Aim dereferences the recipe of a class, so a class without one must not stay in the
		// list.
		BuildingClasses.RemoveAll([this](UClass* Class) { return !GetRecipeOf(Class); });
		// The tests loop over this list, and some would pass without a single check if it were
		// empty.
		EXPECT_FALSE(BuildingClasses.IsEmpty());
	}

	/** Returns a place in the air, where no other building is near. */
	static FVector SiteOf(int32 Index)
	{
		// Index 0 lies at column -6 and row -6, so at X and Y of -42000. Index 84 is 6 * 13 + 6,
		// and comes to the middle at 0, 0. Larger indices add rows, so no two share a place.
		constexpr int32 NumColumns = 13;
		return FVector(7000.0 * (Index % NumColumns - NumColumns / 2), 7000.0 * (Index / NumColumns - NumColumns / 2), 5000.0);
	}

	/** Returns whether players see a component. A mesh that is drawn as an instance is hidden itself. */
	static bool IsSeen(const UPrimitiveComponent& Component)
	{
		const auto* const Proxy = Cast<UKRColoredInstanceMeshProxy>(&Component);
		// Collision boxes and other plain shapes are no meshes, so they do not count as seen even
		// when they are visible.
		return Component.IsA<UMeshComponent>() && (Component.IsVisible() || (Proxy && Proxy->IsInstanced()));
	}

	/** Returns the bounds of all that players see of a building, by their names. */
	static TMap<FString, FBox> GetSeenParts(const AKRBuildable& Building)
	{
		TMap<FString, FBox> Parts;
		// These instances have no component of their own, so the running number of parts serves as
		// their name.
		for (const FInstanceData& Instance : Building.GetActorLightweightInstanceData_Implementation())
		{
			// The left transform applies first: from the instance to the building, then from the
			// building to the world.
			const FTransform Transform = Instance.RelativeTransform * Building.GetActorTransform();
			Parts.Add(FString::Printf(TEXT("instance %d"), Parts.Num()), Instance.StaticMesh->GetBoundingBox().TransformBy(Transform));
		}
		for (const UPrimitiveComponent* const Component : TInlineComponentArray<UPrimitiveComponent*>(&Building))
		{
			// A mesh component without a mesh has bounds of no size. It would otherwise count as a
			// part at its origin.
			if (const FBox Box = Component->CalcBounds(Component->GetComponentTransform()).GetBox(); IsSeen(*Component) && !Box.GetSize().IsNearlyZero())
			{
				Parts.Add(Component->GetName(), Box);
			}
		}
		return Parts;
	}

	static FBox GetSeenBounds(const AKRBuildable& Building)
	{
		// The box starts as invalid, so the first part replaces it. A valid box at zero would
		// stretch all bounds to the origin of the world. Without seen parts, the result stays
		// invalid.
		FBox Bounds(ForceInit);
		for (const auto& [Name, Box] : GetSeenParts(Building))
		{
			Bounds += Box;
		}
		return Bounds;
	}

	// Only the first box grows, by Reach on each side. A gap of 20 therefore still counts as
	// touching, and one of 30 does not.
	static bool Touches(const FBox& Box, const FBox& Other) { return Box.ExpandBy(Reach).Intersect(Other); }

	/** Gives a player a build gun that reaches every place. */
	void Equip(FTestWorld& World) { Gun = ATestBuildGun::GiveTo(CastChecked<AKRCharacterPlayer>(World.Join(TEXT("?Name=Ada"))->GetPawn())); }

	/** Aims at a point from above, with a building in hand, and returns the hologram. */
	AKRBuildableHologram* Aim(UClass* Class, const FVector& Target)
	{
		// The result is null if the gun holds no hologram of this kind. Nothing is aimed then, and
		// the callers have to check for it.
		AKRBuildableHologram* const Hologram = Cast<AKRBuildableHologram>(Gun->Hold(*GetRecipeOf(Class)->GetOutermost()->GetName()));
		if (Hologram)
		{
			Gun->AimAt(Target);
		}
		return Hologram;
	}

	/** Builds a piece of architecture where its hologram snaps for an aim at a point from above. */
	void Add(UClass* Class, const FVector& Target)
	{
		const AKRBuildableHologram* const Hologram = Aim(Class, Target);
		// A failed assertion leaves only this method. The test that called it goes on without the
		// piece.
		ASSERT_TRUE(Hologram && Hologram->GetSnappedBuilding()) << TCHAR_TO_UTF8(*Class->GetName());
		Build(Gun->GetWorld(), Class, Hologram->GetActorLocation());
	}

	/**
	 * Walks from a place in a direction, over steps of at most this height, until the way ends or is long enough.
	 * Returns where that is.
	 */
	FVector Walk(const FVector& Start, const FVector& Ahead, double MaxStep, double MaxLength = 5000.0) const
	{
		// The traces start and end at heights relative to Start, not to the feet, so a way can be
		// followed up to 1000 above or below its start.
		const FVector Up(0.0, 0.0, 1000.0);
		FVector Feet = Start;
		for (double Along = 0.0; Along <= MaxLength; Along += 10.0)
		{
			FHitResult Floor;
			const FVector Next = Start + Ahead * Along;
			const bool bIsFloor = Gun->GetWorld()->LineTraceSingleByChannel(Floor, Next + Up, Next - Up, ECC_Pawn);
			// The way ends at a hole, at a step up or down that is too high, or on ground that is
			// too steep. Steepness needs its own check: a step of 20 on each 10 of the way would
			// allow a slope of 63 degrees. If the first trace fails already, the result is Start
			// itself.
			if (!bIsFloor || FMath::Abs(Floor.ImpactPoint.Z - Feet.Z) > MaxStep || Floor.ImpactNormal.Z < Legs->GetWalkableFloorZ())
			{
				break;
			}
			Feet = Floor.ImpactPoint;
		}
		return Feet;
	}

	ATestBuildGun* Gun = nullptr;
	// The defaults of the player's class tell how steep and how high he can walk, so no player has
	// to be spawned for these numbers.
	const UCharacterMovementComponent* const Legs = GetDefault<ACharacter>(LoadContentClass(TEXT("Character/Char_Player")))->GetCharacterMovement();
};

TEST_F(Shapes, EveryFloorRampStairAndWalkwayLeadsToTheNextPiece)
{
	FTestWorld& World = Open();
	Equip(World);
	UClass* const Slab = LoadContentClass(TEXT("Architecture/Build_Slab"));
	int32 NumWays = 0;
	for (UClass* const Class : BuildingClasses)
	{
		const auto* const Foundation = Cast<AKRBuildableFoundation>(Class->GetDefaultObject());
		const auto* const Walkway = Cast<AKRBuildableWalkway>(Class->GetDefaultObject());
		const auto* const Stair = Cast<AKRBuildableStair>(Class->GetDefaultObject());
		if (!Foundation && !Walkway && !Stair)
		{
			continue;
		}
		// Each kind keeps its rise in a field of its own. Zero means that the piece is flat.
		const double Rise = Foundation ? Foundation->mElevation : Walkway ? Walkway->mElevation : Stair->mHeight;
		// Only a stair has steps. Trucks drive over all else.
		const double MaxStep = Stair ? Legs->MaxStepHeight : 20.0;
		for (const FVector& Ahead : { FVector(1.0, 0.0, 0.0), FVector(-1.0, 0.0, 0.0), FVector(0.0, 1.0, 0.0), FVector(0.0, -1.0, 0.0) })
		{
			// A flat piece thus gives four ways, a ramp two, up and down, and a stair that rises
			// gives one.
			if ((Rise != 0.0 && Ahead.X == 0.0) || (Stair && Ahead.X < 0.0))
			{
				continue; // A slope leads only along its X axis, and a stair only up.
			}
			SCOPED_TRACE(TCHAR_TO_UTF8(*(Class->GetName() + TEXT(" towards ") + Ahead.ToCompactString())));
			// Start has to be within one step of the top of the first slab, or Walk would end at
			// once. Each way takes a new site, so that the pieces of one do not carry the next.
			const FVector Site = SiteOf(NumWays++), Start = Site + FVector(0.0, 0.0, 50.0);
			Build(World, Slab, Site);
			if (Stair)
			{
				Add(Slab, Start + Ahead * 350.0); // It stands on a floor, and is reached from another.
			}
			Add(Class, Start + Ahead * (Stair ? 800.0 : 350.0));

			// The first walk crosses the piece and finds where it ends, without any knowledge of
			// its length.
			const FVector FarEnd = Walk(Start, Ahead, MaxStep);
			// The aim is 30 short of the end, so it still hits the piece, near the edge to which
			// the next slab has to snap.
			Add(Slab, FarEnd - Ahead * 30.0);
			// The second walk has to get 400 further than the first, which it can do only over the
			// new slab. If the first ended after 1190, Length is 1590, and the walk has to reach
			// 1580 at least.
			const double Length = FVector::Dist2D(Start, FarEnd) + 400.0;
			const FVector End = Walk(Start, Ahead, MaxStep, Length);
			EXPECT_NEAR(FVector::Dist2D(Start, End), Length, 10.0) << "The way to the next floor is interrupted.";
			// The absolute value serves both ways over a ramp, since the walk down ends as far
			// below the start as the walk up ends above it.
			EXPECT_NEAR(FMath::Abs(End.Z - Start.Z), Rise, 1.0);
		}
	}
	EXPECT_GT(NumWays, 0);
}

TEST_F(Shapes, ACornerWallClosesTheCornerBetweenLeaningWalls)
{
	FTestWorld& World = Open();
	for (UClass* const CornerClass : BuildingClasses)
	{
		const auto* const Corner = Cast<AKRBuildableCornerWall>(CornerClass->GetDefaultObject());
		for (UClass* const WallClass : BuildingClasses)
		{
			const auto* const Wall = Cast<AKRBuildableWall>(WallClass->GetDefaultObject());
			// A wall leans if its angular depth is not zero, and the sign tells to which side.
			// Only a corner of the same height has to fit it: a wall that leans by -200 needs a
			// corner with a size of 200.
			if (Corner && Wall && Wall->mAngularDepth != 0.f && Wall->mHeight == Corner->mHeight)
			{
				EXPECT_EQ(Corner->mSize, FMath::Abs(Wall->mAngularDepth)) << TCHAR_TO_UTF8(*WallClass->GetName());
			}
		}
		if (Corner)
		{
			// The corners can share one site, because only the bounds of the new building are
			// read.
			const FVector Size = GetSeenBounds(*Build(World, CornerClass, SiteOf(0))).GetSize();
			EXPECT_TRUE(Size.Equals(FVector(Corner->mSize, Corner->mSize, Corner->mHeight), 1.0)) << TCHAR_TO_UTF8(*Size.ToString());
		}
	}
}

TEST_F(Shapes, AWallFillsThePlaceToWhichTheNextPieceSnaps)
{
	FTestWorld& World = Open();
	for (int32 Index = 0; Index < BuildingClasses.Num(); ++Index)
	{
		const auto* const Wall = Cast<AKRBuildableWall>(BuildingClasses[Index]->GetDefaultObject());
		if (!Wall)
		{
			continue;
		}
		Build(World, BuildingClasses[Index], SiteOf(Index));
		// These are fractions of the width, just inside the two ends of the wall.
		for (const double Across : { -0.45, 0.45 })
		{
			// These are fractions of the height. The wall has to block just above its foot and
			// just below its top, and must leave the places below and above it free for other
			// pieces.
			for (const auto& [Up, bIsWall] : { std::pair(-0.15, false), { 0.05, true }, { 0.95, true }, { 1.15, false } })
			{
				// The point follows the lean along X and the slope of the wall along Y. With a
				// width of 800, a height of 400, an angular depth of 200 and an elevation of 400,
				// the fractions 0.95 up and 0.45 across give X 190, Y 360 and Z 380 + 380 = 760.
				const FVector Point(Wall->mAngularDepth * Up, Wall->mWidth * Across, Wall->mHeight * Up + Wall->mElevation * (Across + 0.5));
				EXPECT_EQ(World->OverlapAnyTestByChannel(SiteOf(Index) + Point, FQuat::Identity, ECC_Pawn, FCollisionShape::MakeSphere(5.f)), bIsWall)
					<< TCHAR_TO_UTF8(*FString::Printf(TEXT("%s at %s"), *Wall->GetClass()->GetName(), *Point.ToString()));
			}
		}
	}
}

TEST_F(Shapes, EveryDoorLetsPlayersThroughAndCanBeUsedAgain)
{
	FTestWorld& World = Open();
	for (int32 Index = 0; Index < BuildingClasses.Num(); ++Index)
	{
		if (!BuildingClasses[Index]->IsChildOf<AKRBuildableDoor>())
		{
			continue;
		}
		auto* const Door = CastChecked<AKRBuildableDoor>(Build(World, BuildingClasses[Index], SiteOf(Index)));
		const FVector Middle = SiteOf(Index) + FVector(0.0, 0.0, 100.0), ToOtherSide(300.0, 0.0, 0.0);
		const auto CanBeLookedAt = [&]
		{
			constexpr ECollisionChannel Interactable = ECC_GameTraceChannel13;
			FHitResult Hit;
			// The search goes across the door in steps of 10 and stops at the first trace that
			// hits it. One such place is enough, as an open door may leave most of its width free.
			for (double Across = -0.5 * Door->mWidth; Across < 0.5 * Door->mWidth && Hit.GetActor() != Door; Across += 10.0)
			{
				const FVector Target = Middle + FVector(0.0, Across, 0.0);
				World->LineTraceSingleByChannel(Hit, Target - ToOtherSide, Target + ToOtherSide, Interactable);
			}
			return Hit.GetActor() == Door;
		};
		// The door is checked as built, after one use and after two, so one that can be used only
		// once is found out.
		for (int32 Use = 0; Use < 3; ++Use)
		{
			SCOPED_TRACE(TCHAR_TO_UTF8(*FString::Printf(TEXT("%s after %d uses"), *Door->GetClass()->GetName(), Use)));
			FHitResult Hit;
			// The capsule has the size of a standing player. Its lower end is 100 - 96 = 4 above
			// the site, so it does not scrape along the ground at that height.
			const bool bIsBlocked = World->SweepSingleByChannel(
				Hit, Middle - ToOtherSide, Middle + ToOtherSide, FQuat::Identity, ECC_Pawn, FCollisionShape::MakeCapsule(38.f, 96.f));
			// A door that reports itself open must let the capsule pass, and one that is
			// configured as closed must stop it. Any other combination is accepted.
			EXPECT_FALSE(bIsBlocked && Door->GetDoorState() == EDoorState::DS_Open);
			EXPECT_FALSE(!bIsBlocked && Door->GetCurrentDoorConfiguration() == EDoorConfiguration::DC_Closed);
			EXPECT_TRUE(CanBeLookedAt());
			IKRUseableInterface::Execute_OnUse(Door, nullptr, FUseState());
			// The door needs time to finish its move, or the next sweep would meet it halfway.
			Advance(2.0);
		}
	}
}

TEST_F(Shapes, WhatStacksTouches)
{
	FTestWorld& World = Open();
	Equip(World);
	int32 NumStacked = 0;
	for (int32 Index = 0; Index < BuildingClasses.Num(); ++Index)
	{
		UClass* const Class = BuildingClasses[Index];
		const AKRBuildable* const Lower = Build(World, Class, SiteOf(Index));
		const FBox Bounds = GetSeenBounds(*Lower);
		const FVector Top(Lower->GetActorLocation().X + 5.0, Lower->GetActorLocation().Y + 5.0, Bounds.Max.Z);
		const AKRBuildableHologram* const Hologram = Aim(Class, Top);
		ASSERT_TRUE(Hologram) << TCHAR_TO_UTF8(*Class->GetName());
		const FVector Offset = Hologram->GetActorLocation() - Lower->GetActorLocation();
		// The piece counts as stacked only if it snaps to the lower one and comes to lie straight
		// above it. Classes that snap elsewhere or not at all are passed over.
		if (Hologram->GetSnappedBuilding() == Lower && Offset.Size2D() < 1.0 && Offset.Z > 1.0)
		{
			++NumStacked;
			// The offset has to equal the seen height. If a piece reaches from 0 to 400, an offset
			// of 410 would leave a gap of 10, and one of 390 would push the pieces into each
			// other.
			EXPECT_NEAR(Bounds.Min.Z + Offset.Z, Bounds.Max.Z, 1.0) << TCHAR_TO_UTF8(*Class->GetName());
		}
	}
	// Without this, the test would also pass if nothing snapped any more.
	EXPECT_GT(NumStacked, 0);
}

TEST_F(Shapes, ThePartsAndPortsOfABuildingAreTogetherAndNothingInvisibleStopsAPlayer)
{
	FTestWorld& World = Open();
	for (int32 Index = 0; Index < BuildingClasses.Num(); ++Index)
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(*BuildingClasses[Index]->GetName()));
		const AKRBuildable* const Building = Build(World, BuildingClasses[Index], SiteOf(Index));
		const TMap<FString, FBox> Parts = GetSeenParts(*Building);
		// A part gives its own name, since it would otherwise always touch itself. A port gives
		// none, and may be at any part.
		const auto IsAtPart = [&Parts](const FBox& Box, const FString& Name = FString())
		{
			for (const auto& [Other, OtherBox] : Parts)
			{
				if (Other != Name && Touches(Box, OtherBox))
				{
					return true;
				}
			}
			return false;
		};
		for (const auto& [Name, Box] : Parts)
		{
			// A single part has no other that it could touch.
			EXPECT_TRUE(Parts.Num() == 1 || IsAtPart(Box, Name)) << "Nothing touches " << TCHAR_TO_UTF8(*Name);
		}
		const FBox Bounds = GetSeenBounds(*Building).ExpandBy(Reach);
		for (const UKRConnectionComponent* const Port : TInlineComponentArray<UKRConnectionComponent*>(Building))
		{
			// Platforms join each other on the track beside them.
			EXPECT_TRUE(
				Parts.IsEmpty() || Port->IsA<UKRTrainPlatformConnection>() || IsAtPart(FBox(Port->GetComponentLocation(), Port->GetComponentLocation())))
				<< TCHAR_TO_UTF8(*Port->GetName()) << " hangs in the air.";
			// Belts and pipes come to a port from ahead of it. So it must not face the middle of the building, but it may lie there, as in a splitter.
			const bool bIsForBeltOrPipe = Port->IsA<UKRFactoryConnectionComponent>() || Port->IsA<UKRPipeConnectionComponentBase>();
			// The product with the forward vector tells how far ahead of the middle the port lies.
			// A port 400 from the middle gives 400 if it faces outwards and -400 if it faces
			// inwards. One in the middle gives 0, which passes.
			const FVector FromMiddle = Port->GetComponentLocation() - Bounds.GetCenter();
			EXPECT_TRUE(!bIsForBeltOrPipe || (FromMiddle | Port->GetForwardVector()) > -Reach) << TCHAR_TO_UTF8(*Port->GetName()) << " faces inwards.";
		}
		for (const UPrimitiveComponent* const Component : TInlineComponentArray<UPrimitiveComponent*>(Building))
		{
			const bool bStopsPlayers = Component->IsQueryCollisionEnabled() && Component->GetCollisionResponseToChannels().GetResponse(ECC_Pawn) == ECR_Block;
			// An invisible obstacle is accepted within the seen bounds, which have been grown by
			// Reach, because a player expects to be stopped there.
			EXPECT_TRUE(!bStopsPlayers || IsSeen(*Component) || Bounds.IsInside(Component->CalcBounds(Component->GetComponentTransform()).GetBox()))
				<< TCHAR_TO_UTF8(*Component->GetName()) << " is invisible, and stops players.";
		}
	}
}

TEST_F(Shapes, BothBodiesOfAPlayerHaveTheSocketsOfHisTools)
{
	FTestWorld& World = Open();
	const AKRCharacterPlayer* const Player = CastChecked<AKRCharacterPlayer>(World.Join(TEXT("?Name=Ada"))->GetPawn());
	for (UClass* const Base : { AKREquipment::StaticClass(), AKREquipmentChild::StaticClass() })
	{
		for (UClass* const Tool : GetContentClasses(Base))
		{
			// The field is found by its name at run time, so it has to keep this name in both base
			// classes.
			const FName Socket = ValueOf<FName>(Tool->GetDefaultObject(), TEXT("mAttachSocket"));
			for (const USkeletalMeshComponent* const Body : { Player->GetMesh(), Player->GetMesh3P() })
			{
				// A tool without a socket name asks nothing of the bodies. Any other name has to
				// exist on both meshes.
				EXPECT_TRUE(Socket.IsNone() || Body->DoesSocketExist(Socket))
					<< TCHAR_TO_UTF8(*FString::Printf(TEXT("%s has no %s for %s"), *Body->GetName(), *Socket.ToString(), *Tool->GetName()));
			}
		}
	}
}
