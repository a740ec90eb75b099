#include "WayRound.h"

#include "Buildables/KRBuildableConveyorBelt.h"
#include "Components/CapsuleComponent.h"
#include "Engine/World.h"
#include "GameFramework/Character.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "Hologram/HologramHelpers.h"

namespace
{
	/** The distance between two places that the search tries. It is small enough for one of them to lie in the middle of a narrow gap. */
	constexpr double StepLength = 50.0;

	/** A place that the search has reached. */
	struct FReachedPlace
	{
		/** The middle of the character's body when he stands there. */
		FVector Body;
		/** The length of the best way to it that is known, with an addition for each jump. */
		double Effort = 0.0;
		/** The place before it on that way. */
		int32 Previous = INDEX_NONE;
		/** Whether he would stand on a belt, which carries him away. */
		bool bIsOnBelt = false;
		/** Whether the search has already gone on from here. */
		bool bIsDone = false;
	};

	/** Tells where the steps of a character would lead, without moving him. */
	class FTrialWalk
	{
	public:
		explicit FTrialWalk(const ACharacter& Character)
			: World(*Character.GetWorld())
			, Movement(*Character.GetCharacterMovement())
			, Shape(FCollisionShape::MakeCapsule(
				  Character.GetCapsuleComponent()->GetScaledCapsuleRadius() - Slack, Character.GetCapsuleComponent()->GetScaledCapsuleHalfHeight()))
			, Responses(Character.GetCapsuleComponent()->GetCollisionResponseToChannels())
			, Params(NAME_None, false, &Character)
			, JumpHeight(FMath::Square(Movement.GetMaxJumpZVelocity()) / (-2.0 * Movement.GetGravityZ()) - HeightToSpare)
		{}

		/** Moves a place by a step that the character can walk or jump, or returns false. */
		bool Step(FReachedPlace& Place, const FVector& Way) const
		{
			constexpr double EffortOfJump = 500.0;
			const bool bWalks = Walk(Place, Way);
			Place.Effort += Way.Size2D() + (bWalks ? 0.0 : EffortOfJump);
			return bWalks || StepOnto(Place, Way, JumpHeight);
		}

		/** Returns whether he can walk from a place straight to another one, on level ground. */
		bool CanWalkStraight(FReachedPlace From, const FVector& To) const
		{
			constexpr double NearEnough = 1.0;
			const double Level = From.Body.Z;
			while (FVector::Dist2D(From.Body, To) > NearEnough)
			{
				const FVector Way(To.X - From.Body.X, To.Y - From.Body.Y, 0.0);
				if (!Walk(From, Way.GetClampedToMaxSize(StepLength)) || FMath::Abs(From.Body.Z - Level) > NearEnough)
				{
					return false;
				}
			}
			return true;
		}

	private:
		/** By how much the body is slimmer here, and how far it keeps from floors and ceilings, so that it does not stick to what it touches. */
		static constexpr double Slack = 2.0;
		/** Only a jump that could go higher lasts long enough for him to get over the edge. */
		static constexpr double HeightToSpare = 8.0;

		/** A level step comes first, because a step up does not lead under the edge of a low ceiling. */
		bool Walk(FReachedPlace& Place, const FVector& Way) const { return StepOnto(Place, Way, 0.0) || StepOnto(Place, Way, Movement.MaxStepHeight); }

		bool StepOnto(FReachedPlace& Place, const FVector& Way, double Rise) const
		{
			constexpr double DeepestDrop = 700.0; // Deeper falls hurt him.
			FHitResult Hit;
			FVector Above = Place.Body + FVector(0.0, 0.0, Rise);
			if (Sweep(Hit, Place.Body, Above)) // Under a low ceiling, he gets as high as that.
			{
				Above.Z = FMath::Max(Place.Body.Z, Hit.Location.Z - Slack);
			}
			const FVector Below = Place.Body - FVector(0.0, 0.0, DeepestDrop);
			if (Sweep(Hit, Above, Above + Way) || !Sweep(Hit, Above + Way, Below + Way) || !Movement.IsWalkable(Hit))
			{
				return false;
			}
			const AActor* const Floor = FHologramHelpers::GetHitActor(Hit);
			Place.Body = Hit.Location + FVector(0.0, 0.0, Slack);
			Place.bIsOnBelt = Floor && Floor->IsA<AKRBuildableConveyorBelt>();
			return true;
		}

		bool Sweep(FHitResult& OutHit, const FVector& From, const FVector& To) const
		{
			return World.SweepSingleByChannel(OutHit, From, To, FQuat::Identity, ECC_Pawn, Shape, Params, Responses);
		}

		const UWorld& World;
		const UCharacterMovementComponent& Movement;
		const FCollisionShape Shape;
		const FCollisionResponseParams Responses;
		const FCollisionQueryParams Params;
		const double JumpHeight;
	};

	/** Returns where a way that ends at a place has to turn, and the end. In between, he can walk straight ahead or jump. */
	TArray<FVector> GetTurns(const TArray<FReachedPlace>& Places, int32 End, const FTrialWalk& Walk)
	{
		TArray<int32> Way = { End };
		while (Places[Way[0]].Previous != INDEX_NONE)
		{
			Way.Insert(Places[Way[0]].Previous, 0);
		}
		TArray<FVector> Turns;
		for (int32 Turn = 0, Next = 1; Next < Way.Num(); Turn = Next++)
		{
			while (Next + 1 < Way.Num() && Walk.CanWalkStraight(Places[Way[Turn]], Places[Way[Next + 1]].Body))
			{
				++Next;
			}
			Turns.Add(Places[Way[Next]].Body);
		}
		return Turns;
	}
}

TArray<FVector> FindWayRound(const ACharacter& Character, const FBox& Goal, TFunctionRef<bool(const FVector& Body)> IsEnd)
{
	constexpr int32 MaxPlaces = 20000; // The client stands still while it searches, for half a second at most.
	constexpr FIntPoint Directions[] = { { 1, 0 }, { 1, 1 }, { 0, 1 }, { -1, 1 }, { -1, 0 }, { -1, -1 }, { 0, -1 }, { 1, -1 } };
	const FTrialWalk Walk(Character);
	const FVector Start = Character.GetActorLocation();
	const auto GetCell = [&Start](const FVector& Body)
	{
		const FVector Steps = (Body - Start) / StepLength;
		return FIntVector(FMath::RoundToInt32(Steps.X), FMath::RoundToInt32(Steps.Y), FMath::RoundToInt32(Steps.Z));
	};
	TArray<FReachedPlace> Places = { { Start } };
	TMap<FIntVector, int32> PlaceInCell = { { GetCell(Start), 0 } };

	// The search always goes on from the place over which the whole way would be the shortest if nothing more stood in it.
	TArray<TPair<double, int32>> Open = { { 0.0, 0 } };
	while (!Open.IsEmpty() && Places.Num() < MaxPlaces)
	{
		TPair<double, int32> Best;
		Open.HeapPop(Best);
		const int32 Index = Best.Value;
		if (std::exchange(Places[Index].bIsDone, true))
		{
			continue;
		}
		if (Index > 0 && !Places[Index].bIsOnBelt && IsEnd(Places[Index].Body))
		{
			return GetTurns(Places, Index, Walk);
		}
		for (const FIntPoint& Direction : Directions)
		{
			FReachedPlace Next = { Places[Index].Body, Places[Index].Effort, Index };
			const FVector Way = FVector(Direction.X, Direction.Y, 0.0) * StepLength;

			// Trying a step takes far longer than looking up whether the search has already gone on from where it leads.
			const int32* const Ahead = PlaceInCell.Find(GetCell(Next.Body + Way));
			if ((Ahead && Places[*Ahead].bIsDone) || !Walk.Step(Next, Way))
			{
				continue;
			}
			const int32 Known = PlaceInCell.FindOrAdd(GetCell(Next.Body), Places.Num());
			if (Known == Places.Num())
			{
				Places.Add(Next);
			}
			else if (Places[Known].bIsDone || Places[Known].Effort <= Next.Effort)
			{
				continue;
			}
			Places[Known] = Next;
			Open.HeapPush({ Next.Effort + FVector::Dist2D(Next.Body, Goal.GetClosestPointTo(Next.Body)), Known });
		}
	}
	return {};
}
