/*
 * Declares the reflected types whose values the property tests write, read, copy and compare.
 * UKindObject gathers the kinds of property, with FKindItem as its nested structure and UKindPart
 * as the object it owns. The config and SaveGame marks decide which members take part in which
 * route, so changing one changes what the tests cover. UKindOld and UKindNew belong together only
 * through the names of their members. The initializers count too, because members equal to their
 * defaults are left out of the written bytes.
 */
#pragma once

#include "Containers/EnumAsByte.h"
#include "Internationalization/Text.h"
#include "Misc/Optional.h"
#include "UObject/Interface.h"
#include "UObject/NoExportTypes.h"
#include "UObject/Object.h"
#include "UObject/ScriptDelegates.h"
#include "UObject/ScriptInterface.h"
#include "UObject/SoftObjectPtr.h"
#include "PropertyKinds.generated.h"

UENUM()
enum class EKindMode : uint8
{
	Off,
	Slow,
	/* The gap makes the position 2 and the value 7 differ, so code that takes one for the other is
	   noticed. */
	Fast = 7,
};

UENUM()
enum EKindPlain
{
	KP_One,
	KP_Two,
};

DECLARE_DYNAMIC_DELEGATE(FKindEvent);
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam(FKindEvents, int32, Value);

/** Some members are saved, some are not. */
USTRUCT()
struct FKindItem
{
	GENERATED_BODY()

	UPROPERTY(SaveGame)
	FName Item;

	UPROPERTY(SaveGame)
	int32 Amount = 1;

	/* Not saved, so an item made while loading a save game has 5 here. */
	UPROPERTY()
	int32 Scratch = 5;

	/* An item can hold items to any depth, which the tests use for nesting that a reader has to
	   refuse. */
	UPROPERTY(SaveGame)
	TArray<FKindItem> Parts;

	/* Leaves out Scratch and Parts, and so does the hash below. Both must use the same members, or
	   equal items could have different hashes. */
	friend bool operator==(const FKindItem& A, const FKindItem& B) { return A.Item == B.Item && A.Amount == B.Amount; }
	friend uint32 GetTypeHash(const FKindItem& Value) { return GetTypeHash(Value.Item) + Value.Amount; }
};

/** Keeps everything to itself: bytes of its own, and no compare. */
USTRUCT()
struct FKindOpaque
{
	GENERATED_BODY()

	FString Hidden;

	/* Returning true says that the structure has dealt with its data itself, so its members are
	   not serialized one by one afterwards. */
	bool Serialize(FArchive& Ar)
	{
		Ar << Hidden;
		return true;
	}
};

template<> struct TStructOpsTypeTraits<FKindOpaque> : public TStructOpsTypeTraitsBase2<FKindOpaque>
{
	enum
	{
		/* Without this entry the engine would not call Serialize. No comparison is declared here,
		   which is what makes two values never count as equal. */
		WithSerializer = true
	};
};

UINTERFACE()
class UKindInterface : public UInterface
{
	GENERATED_BODY()
};

class IKindInterface
{
	GENERATED_BODY()
};

/** Owned by its outer. */
UCLASS(EditInlineNew, DefaultToInstanced)
class UKindPart : public UObject, public IKindInterface
{
	GENERATED_BODY()

public:
	UPROPERTY(SaveGame)
	int32 Weight = 0;

	/* Instanced, so each part owns the next one, and a copy of the outer part needs its own copy
	   of this one. */
	UPROPERTY(Instanced)
	TObjectPtr<UKindPart> Inside;
};

/** One property of every kind. */
UCLASS(config=PropertyTest)
class UKindObject : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY(config, SaveGame) int8 Int8 = 0;
	UPROPERTY(config, SaveGame) int16 Int16 = 0;
	/* OnlyDifferencesToTheDefaultsAreWritten restores this number by hand, so a change here has to
	   be made there too. */
	UPROPERTY(config, SaveGame) int32 Int32 = 42;
	UPROPERTY(config, SaveGame) int64 Int64 = 0;
	UPROPERTY(config, SaveGame) uint8 UInt8 = 0;
	UPROPERTY(config, SaveGame) uint16 UInt16 = 0;
	UPROPERTY(config, SaveGame) uint32 UInt32 = 0;
	UPROPERTY(config, SaveGame) uint64 UInt64 = 0;
	UPROPERTY(config, SaveGame) float Float = 0.f;
	UPROPERTY(config, SaveGame) double Double = 0.0;
	UPROPERTY(config, SaveGame) bool Bool = false;
	UPROPERTY(config, SaveGame) uint8 bBitA : 1;
	UPROPERTY(config, SaveGame) uint8 bBitB : 1;
	UPROPERTY(config, SaveGame) FName Name;
	UPROPERTY(config, SaveGame) FString String;
	UPROPERTY(config, SaveGame) FText Text;
	UPROPERTY(config, SaveGame) EKindMode Mode = EKindMode::Off;
	UPROPERTY(config, SaveGame) TEnumAsByte<EKindPlain> Plain = KP_One;
	UPROPERTY(config, SaveGame) int32 Fixed[3] = {};
	UPROPERTY(config, SaveGame) FVector Vector = FVector::ZeroVector;
	UPROPERTY(config, SaveGame) FTransform Transform;
	UPROPERTY(config, SaveGame) FGuid Guid;
	UPROPERTY(config, SaveGame) FKindItem Struct;
	UPROPERTY(config, SaveGame) TArray<FKindItem> Array;
	UPROPERTY(config, SaveGame) TSet<FName> Set;
	UPROPERTY(config, SaveGame) TMap<FName, FKindItem> Map;
	UPROPERTY(config, SaveGame) TMap<FString, FVector> Vectors;
	UPROPERTY(config, SaveGame) TOptional<FString> Optional;
	UPROPERTY(config, SaveGame) TObjectPtr<UObject> Object;
	UPROPERTY(config, SaveGame) TSubclassOf<UObject> Class;
	UPROPERTY(config, SaveGame) TWeakObjectPtr<UObject> Weak;
	UPROPERTY(config, SaveGame) TSoftObjectPtr<UObject> Soft;
	UPROPERTY(config, SaveGame) TSoftClassPtr<UObject> SoftClass;
	/* From here on no member is config, so the comparison after loading configuration passes over
	   them. Part and PartList are not saved in save games either. */
	UPROPERTY(SaveGame) TScriptInterface<IKindInterface> Interface;
	UPROPERTY(Instanced) TObjectPtr<UKindPart> Part;
	UPROPERTY(Instanced) TArray<TObjectPtr<UKindPart>> PartList;
	UPROPERTY(SaveGame) FKindEvent Event;
	UPROPERTY(SaveGame) FKindEvents Events;

	/* Bit fields cannot have an initializer at their declaration before C++20, so they are cleared
	   here. */
	UKindObject()
		: bBitA(false)
		, bBitB(false)
	{}

	/* Dynamic delegates find their target by name, so the function has to be described by
	   UFUNCTION even though it does nothing. */
	UFUNCTION()
	void HandleEvent() {}
};

/** Two ages of one saved class: members came, went and changed their type. */
UCLASS()
class UKindOld : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY(SaveGame) int32 Widened = -3;
	UPROPERTY(SaveGame) FString Gone = TEXT("gone");
	UPROPERTY(SaveGame) TArray<FKindItem> Replaced;
	UPROPERTY(SaveGame) FString Renamed = TEXT("Ore");
	UPROPERTY(SaveGame) FKindItem Other;
	UPROPERTY(SaveGame) int32 Last = 9;
};

/* Widened goes from int32 to double, Renamed from FString to FName, while Replaced and Other
   change to unrelated structures. Gone has no counterpart here, and Came has none in the old
   class. Last must stay behind them, since it shows that reading is still in step. */
UCLASS()
class UKindNew : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY(SaveGame) double Widened = 1.0;
	UPROPERTY(SaveGame) TArray<FVector> Replaced;
	UPROPERTY(SaveGame) FName Renamed;
	UPROPERTY(SaveGame) FVector Other = FVector(1, 2, 3);
	UPROPERTY(SaveGame) int32 Came = 11;
	UPROPERTY(SaveGame) int32 Last = 0;
};
