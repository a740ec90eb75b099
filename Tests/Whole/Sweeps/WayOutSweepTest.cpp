#include "AIController.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/CapsuleComponent.h"
#include "Containers/StringConv.h"
#include "Creature/KRCreature.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "Math/RandomStream.h"
#include "Components/SkeletalMeshComponent.h"
#include "SweepFixture.h"

namespace
{
	/** What somebody does while a building appears over him. */
	enum class EPose
	{
		Standing,
		Crouching,
		Limp,
		Absent,
		Creature,
		Num,
	};
	constexpr const TCHAR* PoseNames[] = { TEXT("stands"), TEXT("crouches"), TEXT("lies limp"), TEXT("is absent"), TEXT("is a creature") };

	/** One case of the sweep: somebody on a meadow of his own, and where a building appears relative to his feet. */
	struct FBystander
	{
		EPose Pose = EPose::Standing;
		FVector Feet = FVector::ZeroVector;
		FVector Offset = FVector::ZeroVector;
		ACharacter* Body = nullptr;

		FVector Start = FVector::ZeroVector;
		FVector LastPlace = FVector::ZeroVector;
		double Yaw = 0.0;
		bool bIsAway = false;

		FString Describe() const
		{
			const FVector Place = Body ? Body->GetActorLocation() - Feet : FVector::ZeroVector;
			if (const AKRCharacterPlayer* P = Cast<AKRCharacterPlayer>(Body)) { printf("DBG ragdoll %d mode %d vel %s mesh %s\n", P->IsRagdolled(), int(P->GetCharacterMovement()->MovementMode), TCHAR_TO_UTF8(*P->GetVelocity().ToString()), TCHAR_TO_UTF8(*P->GetMesh3P()->GetComponentLocation().ToString())); }
		return FString::Printf(TEXT("who %s with the building at %s is at %s"), PoseNames[int32(Pose)], *Offset.ToCompactString(), *Place.ToCompactString());
		}
	};
}

/** Lets buildings appear over players and creatures, who must then be able to walk away. */
class WayOutSweep : public TSlicedSweep<FSweepFixture>
{
public:
	static constexpr double Spacing = 3500.0;
	static constexpr int32 NumColumns = 10;

	static FVector MeadowOf(int32 Index) { return FVector(-20000.0 + Spacing * (Index % NumColumns), 5000.0 + Spacing * (Index / NumColumns), 0.0); }

	void Enter(UWorld* World, FBystander& Case)
	{
		const bool bIsCreature = Case.Pose == EPose::Creature;
		UClass* const Class = LoadContentClass(bIsCreature ? TEXT("Map/Char_MarshBoar") : TEXT("Character/Char_Player"));
		const double HalfHeight = GetDefault<ACharacter>(Class)->GetDefaultHalfHeight();
		Case.Body = World->SpawnActor<ACharacter>(Class, FTransform(Case.Feet + FVector(0.0, 0.0, HalfHeight + 2.0)));
		Case.Body->SetCanBeDamaged(false);
		Control(Case);
	}

	static void Control(FBystander& Case)
	{
		Case.Body->GetWorld()->SpawnActor<AAIController>()->Possess(Case.Body);
		Case.Body->GetCharacterMovement()->SetDefaultMovementMode();
	}

	static void TakePose(FBystander& Case)
	{
		switch (Case.Pose)
		{
		case EPose::Crouching: Case.Body->Crouch(); break;
		case EPose::Limp: CastChecked<AKRCharacterPlayer>(Case.Body)->RagdollCharacter(true); break;
		case EPose::Absent: Case.Body->GetController()->UnPossess(); break;
		default: break;
		}
	}

	/** Lets everybody walk until he is ten metres away, and turn where he gets no further. */
	void WalkAway(TArray<FBystander>& Cases)
	{
		constexpr double Distance = 1000.0, Interval = 0.5;
		for (FBystander& Case : Cases)
		{
			Case.Start = Case.LastPlace = Case.Body->GetActorLocation();
		}
		for (int32 Turn = 0; Turn < 40 && Cases.ContainsByPredicate([](const FBystander& Case) { return !Case.bIsAway; }); ++Turn)
		{
			for (double Time = 0.0; Time < Interval; Time += DefaultStep)
			{
				for (FBystander& Case : Cases)
				{
					if (!Case.bIsAway)
					{
						Case.Body->AddMovementInput(FRotator(0.0, Case.Yaw, 0.0).Vector());
					}
				}
				Tick();
			}
			for (FBystander& Case : Cases)
			{
				const FVector Place = Case.Body->GetActorLocation();
				Case.bIsAway |= FVector::Dist2D(Place, Case.Start) > Distance;
				if (FVector::Dist2D(Place, Case.LastPlace) < 50.0)
				{
					Case.Yaw += 103.0;
				}
				Case.LastPlace = Place;
			}
		}
	}
};
INSTANTIATE_TEST_SUITE_P(Slice, WayOutSweep, testing::Range(0, NumSweepSlices));

TEST_P(WayOutSweep, WhoeverIsInTheWayOfABuildingWalksAwayFromIt)
{
	constexpr int32 NumCases = 50;
	for (UClass* const Class : TakeSlice(BuildingClasses))
	{
		if (const char* only = getenv("ONLY")) if (!strstr(TCHAR_TO_UTF8(*Class->GetName()), only)) continue;
		FTestWorld& World = Open();
		FRandomStream Random(7);
		TArray<FBystander> Cases;
		for (int32 Index = 0; Index < NumCases; ++Index)
		{
			FBystander Case;
			Case.Pose = EPose(Index % int32(EPose::Num));
			Case.Offset = FVector(Random.RandRange(-300, 300), Random.RandRange(-300, 300), 10.0 * Random.RandRange(-10, 25));
			if (StandsOnResource(Class))
			{
				// A mine stands only on a node of the map, so its cases come one after the other.
				const AActor* const Resource = FindResourceFor(World, Class);
				if (!Resource || Index == int32(EPose::Num))
				{
					break;
				}
				Case.Offset.Z = Resource->GetActorLocation().Z;
				Case.Feet = Resource->GetActorLocation() - Case.Offset;
				Enter(World, Case);
				Advance(0.5);
				TakePose(Case);
				Advance(0.3);
				Build(World, Class, FVector::ZeroVector);
			}
			else
			{
				Case.Feet = MeadowOf(Index);
				Enter(World, Case);
			}
			Cases.Add(Case);
		}
		if (!StandsOnResource(Class))
		{
			Advance(0.5);
			for (FBystander& Case : Cases)
			{
				TakePose(Case);
			}
			Advance(0.3);
			for (FBystander& Case : Cases)
			{
				Build(World, Class, Case.Feet + Case.Offset);
			}
		}
		Advance(1.0);
		for (FBystander& Case : Cases)
		{
			if (Case.Pose == EPose::Absent)
			{
				Control(Case);
			}
			Case.Body->UnCrouch();
		}
		Advance(0.5);
		int32 NumBelow = 0, NumStuck = 0;
		FString Lines;
		WalkAway(Cases);
		for (const FBystander& Case : Cases)
		{
			const bool bBelow = Case.Body->GetActorLocation().Z < 0.0;
			NumBelow += bBelow;
			NumStuck += !bBelow && !Case.bIsAway;
			if ((bBelow || !Case.bIsAway) && NumBelow + NumStuck < 4)
			{
				Lines += TEXT("\n   ") + Case.Describe();
			}
		}
		EXPECT_EQ(NumBelow + NumStuck, 0) << TCHAR_TO_UTF8(*Class->GetName()) << ": " << NumBelow << " fell, " << NumStuck << " are stuck" << TCHAR_TO_UTF8(*Lines);
		CloseWorld(World);
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	}
}
