/*
 * Gives one object a reflected set for each element type under test, along with functions that
 * delegates can call. The sets are looked up by member name through reflection, and Measure is
 * bound by its name, so renaming a member means changing the tests too. OnValue and Sum carry no
 * reflection macro and are reached through C++ only, with Sum recording which calls arrived.
 */
#pragma once

#include "Containers/EnumAsByte.h"
#include "UObject/Interface.h"
#include "UObject/NoExportTypes.h"
#include "UObject/Object.h"
#include "UObject/ScriptInterface.h"
#include "UObject/SoftObjectPtr.h"
#include "ContainerKeys.generated.h"

UENUM()
enum class EKeyMode : uint8
{
	Off,
	On,
};

UENUM()
enum EKeyPlain
{
	KeyPlain_One,
	KeyPlain_Two,
};

UINTERFACE()
class UKeyInterface : public UInterface
{
	GENERATED_BODY()
};

class IKeyInterface
{
	GENERATED_BODY()
};

/** A set for every kind of element that can be a key. */
UCLASS()
class UKeyObject : public UObject, public IKeyInterface
{
	GENERATED_BODY()

public:
	UPROPERTY() TSet<uint8> Bytes;
	UPROPERTY() TSet<int32> Numbers;
	UPROPERTY() TSet<int64> LongNumbers;
	UPROPERTY() TSet<float> Floats;
	UPROPERTY() TSet<double> Doubles;
	UPROPERTY() TSet<bool> Bools;
	UPROPERTY() TSet<FName> Names;
	UPROPERTY() TSet<FString> Strings;
	UPROPERTY() TSet<EKeyMode> Modes;
	UPROPERTY() TSet<TEnumAsByte<EKeyPlain>> Plains;
	UPROPERTY() TSet<FGuid> Guids;
	UPROPERTY() TSet<FVector> Vectors;
	UPROPERTY() TSet<FIntVector> IntVectors;
	UPROPERTY() TSet<UObject*> RawObjects;
	UPROPERTY() TSet<TObjectPtr<UObject>> Objects;
	UPROPERTY() TSet<TSubclassOf<UObject>> Classes;
	UPROPERTY() TSet<TWeakObjectPtr<UObject>> WeakObjects;
	UPROPERTY() TSet<TSoftObjectPtr<UObject>> SoftObjects;
	UPROPERTY() TSet<TSoftClassPtr<UObject>> SoftClasses;
	UPROPERTY() TSet<FSoftObjectPath> Paths;
	UPROPERTY() TSet<TScriptInterface<IKeyInterface>> Interfaces;

	UFUNCTION()
	int32 Measure(uint8 Small, double Large, FString& Text)
	{
		/* Text is a reference, so the caller sees the mark, and its length is taken after the
		   append. */
		Text += TEXT("!");
		return Small + int32(Large) + Text.Len();
	}

	void OnValue(int32 Value) { Sum += Value; }
	int32 Sum = 0;
};
