#pragma once

#include "Engine/HitResult.h"
#include "UObject/Object.h"
#include "RudeAnswers.generated.h"

class AActor;
class AKRBuildable;
class AKRCharacterBase;
class AKRCharacterPlayer;

/**
 * Answers events as careless content may. Each answer lets the native code do its part, as most content does. Now and then it then also destroys the actor or
 * another one of its class, spawns one more, calls the same event again, fills or empties an inventory, opens a window, or lets the server travel.
 */
UCLASS()
class URudeAnswers : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static void Answer(UObject* Self);
	UFUNCTION()
	static void AnswerBool(UObject* Self, bool Value);
	UFUNCTION()
	static void AnswerFloat(UObject* Self, float Value);
	UFUNCTION()
	static void AnswerInt(UObject* Self, int32 Value);
	UFUNCTION()
	static void AnswerVector(UObject* Self, FVector Value);
	UFUNCTION()
	static void AnswerHit(UObject* Self, const FHitResult& Hit);
	UFUNCTION()
	static void AnswerActor(UObject* Self, AActor* Actor);
	UFUNCTION()
	static void AnswerBuilding(UObject* Self, AKRBuildable* Building);
	UFUNCTION()
	static void AnswerPlayer(UObject* Self, AKRCharacterPlayer* Player);
	UFUNCTION()
	static void AnswerHitCharacter(UObject* Self, AKRCharacterBase* Character, const FHitResult& Hit);

	/** Lets the answers be rude from now on. Until then, they only do what the native code does. */
	static void Begin(int32 Seed);
};
