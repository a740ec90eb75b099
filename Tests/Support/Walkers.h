#pragma once

#include "Buildings.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/GameInstance.h"
#include "GameFramework/PlayerController.h"

/** Plays with a character that moves, on the obstacle course of Tests/Support/Content/Maps/Course.txt. */
class FWalkerFixture : public FBuildingFixture
{
public:
	static constexpr const TCHAR* CourseMap = TEXT("/Tests/Maps/Course");
	/** The Y of the course's lanes. */
	static constexpr double StepsLane = 1000, HighStepLane = 2000, GentleSlopeLane = 3000, SteepSlopeLane = 4000, CeilingLane = 5000, TowerLane = -2000;

	/** Opens the course for a single player, whose character becomes the walker. */
	FTestWorld& OpenCourse()
	{
		FTestWorld& World = OpenWorld(CourseMap, { NM_Standalone });
		FString Error;
		World.GetGameInstance()->CreateLocalPlayer(0, Error, true);
		Control(World);
		return World;
	}

	/** Makes the character of a world's own player the walker, and lets it settle. */
	void Control(FTestWorld& World)
	{
		Advance(1.0);
		Walker = CastChecked<AKRCharacterPlayer>(World.GetPlayer()->GetPawn());
		Movement = Walker->GetKRMovementComponent();
	}

	/** Puts a character at rest with its feet just above a place. */
	static void Place(ACharacter* Character, const FVector& Feet)
	{
		Character->GetCharacterMovement()->StopMovementImmediately();
		Character->TeleportTo(Feet + FVector(0, 0, Character->GetSimpleCollisionHalfHeight() + 2.0), Character->GetActorRotation(), false, true);
	}

	void Look(double Yaw) { Walker->GetController()->SetControlRotation(FRotator(0, Yaw, 0)); }

	/** Holds a movement input for a time. */
	void Push(const FVector& Direction, double Seconds, float Step = DefaultStep)
	{
		for (int32 Frame = FMath::RoundToInt(Seconds / Step); Frame > 0; --Frame)
		{
			Walker->AddMovementInput(Direction);
			Tick(Step);
		}
	}

	void Sprint(bool bHeld) { Movement->SetWantsToSprintAndHoldSprint(bHeld, true, false); }
	FVector Feet() const { return Movement->GetActorFeetLocation(); }

	AKRCharacterPlayer* Walker = nullptr;
	UKRCharacterMovementComponent* Movement = nullptr;
};
