/*
 * Gives the tests of ValueOf and SetValue one property of each kind to read and write; they rely
 * on the initial values here.
 */
#pragma once

#include "GameFramework/Actor.h"
#include "ValueKinds.generated.h"

UENUM()
enum class EValueKind : uint8
{
	Plain,
	Rare,
};

/* As large as EValueKind, so only the type itself tells the two apart. */
UENUM()
enum class EOtherKind : uint8
{
	Some,
};

/** Keeps values of many kinds to itself. */
UCLASS()
class UValueOwner : public UObject
{
	GENERATED_BODY()

protected:
	UPROPERTY() int32 Number = 7;
	UPROPERTY() float Length = 1.5f;
	UPROPERTY() bool Flag = true;
	/* The three bits share storage, so a careless write to one would show in the others. */
	UPROPERTY() uint8 BitA : 1 = 0;
	UPROPERTY() uint8 BitB : 1 = 0;
	UPROPERTY() uint8 BitC : 1 = 0;
	UPROPERTY() int32 Row[3] = { 1, 2, 3 };
	UPROPERTY() EValueKind Kind = EValueKind::Rare;
	UPROPERTY() FName Name = TEXT("Ada");
	UPROPERTY() FString String = TEXT("Clay");
	UPROPERTY() FText Text;
	UPROPERTY() FVector Place = FVector(1, 2, 3);
	UPROPERTY() TObjectPtr<AActor> Actor;
	UPROPERTY() TWeakObjectPtr<AActor> Seen;
	UPROPERTY() TSubclassOf<AActor> Class;
	UPROPERTY() TArray<float> Lengths;
	UPROPERTY() TArray<TObjectPtr<AActor>> Actors;
	UPROPERTY() TSet<FName> Names;
	UPROPERTY() TMap<FName, int32> Counts;
};
