#include "Walk.h"

#include "Buildables/KRBuildableConveyorBelt.h"
#include "Character/KRCharacterPlayer.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "Hologram/HologramHelpers.h"
#include "PlayerReports.h"
#include "WayRound.h"

namespace
{
	/** Notices when a player gets no nearer to a goal, although he may jump, or be carried to and fro. */
	class FProgress
	{
	public:
		/** Takes in where the player is now, and returns whether something holds him up. */
		bool IsHeldUp(const FPilot& Pilot, const FBox& Goal)
		{
			constexpr double LeastGain = 100.0, SecondsOfJumping = 7.0; // Getting over an obstacle can take that long.
			const FVector Body = Pilot.GetCharacter().GetActorLocation();
			const double Distance = FVector::Dist2D(Goal.GetClosestPointTo(Body), Body);
			if (Distance <= Nearest - LeastGain)
			{
				Nearest = Distance;
				TimeOfGain = Pilot.GetStepTime();
			}
			return Pilot.GetStepTime() - TimeOfGain > SecondsOfJumping;
		}

	private:
		double Nearest = TNumericLimits<double>::Max();
		double TimeOfGain = 0.0;
	};

	/** Returns for how many seconds a player tries to get to a place. */
	double GetPatience(const FPilot& Pilot, const FVector& Place)
	{
		constexpr double SlowestSpeed = 200.0;
		return FPilot::DefaultPatience + FVector::Dist2D(Pilot.GetCharacter().GetActorLocation(), Place) / SlowestSpeed;
	}

	/** Adds the steps that lead the player from turn to turn of a way. If something holds him up, he leaves out the rest of it, and OnHeldUp is called. */
	void ThenFollow(FPilot& Pilot, TArray<FVector> Turns, const TFunction<void()>& OnHeldUp)
	{
		constexpr double NearEnough = 20.0;
		if (Turns.IsEmpty())
		{
			return;
		}
		const FGoal Turn = { FBox(Turns[0], Turns[0]), NearEnough };
		Turns.RemoveAt(0);
		const auto Walk = [&Pilot, Turn, Turns, OnHeldUp, Progress = FProgress()]() mutable
		{
			const FObstacle Obstacle = Approach(Pilot, Turn);
			const bool bIsHeldUp = !Obstacle.IsEmpty() && Progress.IsHeldUp(Pilot, Turn.Bounds);
			if (Obstacle.IsEmpty())
			{
				ThenFollow(Pilot, Turns, OnHeldUp);
			}
			else if (bIsHeldUp)
			{
				OnHeldUp();
			}
			return Unless(bIsHeldUp, Obstacle);
		};
		Pilot.Then(Walk, GetPatience(Pilot, Turn.Bounds.GetCenter()));
	}

	/** Returns whether a player who stands at a place is near a goal and sees it. */
	bool IsReached(const FGoal& Goal, const FVector& Body)
	{
		return FVector::Dist2D(Goal.Bounds.GetClosestPointTo(Body), Body) <= Goal.Distance && Goal.GetCover(Body).IsEmpty();
	}

	FObstacle Rest(const FPilot& Pilot) { return Unless(Pilot.GetCharacter().GetVelocity().IsNearlyZero(1.0), TEXT("The player does not come to rest.")); }

	/**
	 * Lets the player stop. If he is not before the goal, or a belt carries him off, adds the steps that lead him round what stands in his way. Where he fails
	 * on that way, he looks again, NumLooks times in all.
	 */
	FObstacle LookRound(FPilot& Pilot, const FGoal& Goal, int32 NumLooks = 3)
	{
		for (const FKey& Key : { EKeys::W, EKeys::LeftShift, EKeys::SpaceBar })
		{
			Pilot.SetKeyDown(Key, false);
		}
		const AKRCharacterPlayer& Character = Pilot.GetCharacter();
		const AActor* const Floor = FHologramHelpers::GetHitActor(Character.GetCharacterMovement()->CurrentFloor.HitResult);
		const bool bIsOnBelt = Floor && Floor->IsA<AKRBuildableConveyorBelt>();
		const FObstacle Obstacle = Rest(Pilot);
		if (!Obstacle.IsEmpty() && !bIsOnBelt)
		{
			return Obstacle;
		}
		if (bIsOnBelt || !IsReached(Goal, Character.GetActorLocation()))
		{
			const auto IsEnd = [&Goal](const FVector& Body)
			{
				constexpr double Margin = 20.0; // The server knows his place a little less exactly.
				const FVector Nearer = Body + (Goal.Bounds.GetClosestPointTo(Body) - Body).GetSafeNormal2D() * Margin;
				return IsReached(Goal, Body) && Goal.GetCover(Nearer).IsEmpty();
			};
			const auto LookAgain = [&Pilot, Goal, NumLooks]
			{
				if (NumLooks > 1)
				{
					Pilot.Then([&Pilot, Goal, NumLooks] { return LookRound(Pilot, Goal, NumLooks - 1); });
				}
			};
			ThenFollow(Pilot, FindWayRound(Character, Goal.Bounds, IsEnd), LookAgain);
			Pilot.Then([&Pilot, Goal] { return Approach(Pilot, Goal); }, GetPatience(Pilot, Goal.Bounds.GetCenter()));
		}
		return {};
	}
}

FObstacle Approach(FPilot& Pilot, const FGoal& Goal)
{
	constexpr double MaxDegreesOffCourse = 15.0, SprintDistance = 800.0, StuckSpeed = 20.0, TimeToGetGoing = 1.0, HalfAStep = 30.0;
	AKRCharacterPlayer& Character = Pilot.GetCharacter();
	const FVector Way = Goal.Bounds.GetCenter() - Character.GetActorLocation();
	const FVector WayToSide = Goal.Bounds.GetClosestPointTo(Character.GetActorLocation()) - Character.GetActorLocation();
	const double DistanceOfSide = WayToSide.Size2D();
	const bool bIsHeldUp = Pilot.GetStepTime() > TimeToGetGoing && Character.GetVelocity().Size2D() < StuckSpeed;
	const bool bComesNearer = !bIsHeldUp && FVector2D(Character.GetVelocity()).Dot(FVector2D(WayToSide)) >= 0.0;
	const FString Cover = Goal.GetCover(Character.GetActorLocation());
	const bool bIsThere = DistanceOfSide <= Goal.Distance && (Cover.IsEmpty() || DistanceOfSide <= HalfAStep || !bComesNearer);
	const bool bWalks = !bIsThere && Pilot.TurnTowards(FRotator(0.0, Way.Rotation().Yaw, 0.0)) <= MaxDegreesOffCourse;
	const bool bIsStuck = bWalks && bIsHeldUp;

	// A key that was pressed while the player was still getting out of a vehicle does nothing until it is pressed anew.
	const bool bLetsGo = bIsStuck && FMath::Fmod(Pilot.GetStepTime(), 1.0) < 0.1;
	Pilot.SetKeyDown(EKeys::W, bWalks && !bLetsGo);
	Pilot.SetKeyDown(EKeys::LeftShift, bWalks && DistanceOfSide > Goal.Distance + SprintDistance);
	Pilot.SetKeyDown(EKeys::SpaceBar, bIsStuck && Character.GetCharacterMovement()->IsMovingOnGround());
	return Unless(bIsThere, TEXT("The way is blocked. ") + Cover + (Cover.IsEmpty() ? TEXT("") : TEXT(" ")) + DescribeView(Character));
}

void ThenWalk(FPilot& Pilot, const FGoal& Goal)
{
	const auto Walk = [&Pilot, Goal, Progress = FProgress()]() mutable
	{
		const FObstacle Obstacle = Approach(Pilot, Goal);
		const bool bIsJumping = Pilot.GetCharacter().GetCharacterMovement()->IsFalling(); // That may get him over what holds him up.
		const bool bGivesUp = Progress.IsHeldUp(Pilot, Goal.Bounds) && !bIsJumping && !Obstacle.IsEmpty();
		if (bGivesUp || (Obstacle.IsEmpty() && Goal.DescribeCover))
		{
			Pilot.Then([&Pilot, Goal] { return LookRound(Pilot, Goal); });
		}
		return Unless(bGivesUp, Obstacle);
	};
	Pilot.Then(Walk, GetPatience(Pilot, Goal.Bounds.GetCenter()));
	Pilot.Then([&Pilot] { return Rest(Pilot); });
}
