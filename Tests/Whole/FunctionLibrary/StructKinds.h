/*
 * Gives tests three reflected structs: a plain one, one that inherits it and adds a string, and
 * one that holds both by value.
 */
#pragma once

#include "UObject/Class.h"
#include "StructKinds.generated.h"

USTRUCT()
struct FPlainKind
{
	GENERATED_BODY()

	UPROPERTY()
	int32 Number = 0;
};

USTRUCT()
struct FRicherKind : public FPlainKind
{
	GENERATED_BODY()

	UPROPERTY()
	FString Word;
};

/** Stands for the variables of a script. */
USTRUCT()
struct FScriptVariables
{
	GENERATED_BODY()

	UPROPERTY()
	FPlainKind Plain;

	UPROPERTY()
	FRicherKind Richer;

	UPROPERTY()
	int32 Number = 0;
};
