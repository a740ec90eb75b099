#pragma once

#include "Containers/Map.h"
#include "Containers/Set.h"
#include "UObject/Interface.h"
#include "UObject/Object.h"
#include "UObject/ScriptDelegates.h"
#include "ObjectKinds.generated.h"

UENUM()
enum class ETestMode : uint8
{
	Quiet,
	Loud = 4,
};

/** Refers to objects from inside a structure. */
USTRUCT()
struct FTestHolder
{
	GENERATED_BODY()

	UPROPERTY()
	TObjectPtr<UObject> Held;

	UPROPERTY()
	TArray<TObjectPtr<UObject>> More;
};

/** Refers to objects in every way that the collector must follow. */
UCLASS()
class UTestNode : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY()
	TObjectPtr<UObject> Direct;

	UPROPERTY()
	UObject* Fixed[3];

	UPROPERTY()
	FTestHolder Holder;

	UPROPERTY()
	TArray<FTestHolder> Holders;

	UPROPERTY()
	TSet<TObjectPtr<UObject>> Set;

	UPROPERTY()
	TMap<FName, FTestHolder> Map;

	UPROPERTY()
	TMap<TObjectPtr<UObject>, int32> Keys;

	TArray<UObject*> Native; // told by AddReferencedObjects only

	static inline int32 NumDestroyed = 0;
	static void AddReferencedObjects(UObject* InThis, FReferenceCollector& Collector);
	void BeginDestroy() override;
};

/** A part with a value. */
UCLASS(DefaultToInstanced, EditInlineNew)
class UTestPart : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY()
	int32 Value = 1;

	UPROPERTY()
	TObjectPtr<UTestPart> Neighbour;

	int32 NumPostLoads = 0;
	void PostLoad() override;
};

UCLASS()
class UTestOtherPart : public UTestPart
{
	GENERATED_BODY()

public:
	UTestOtherPart() { Value = 2; }
};

/** A part that has a part. */
UCLASS()
class UTestDeepPart : public UTestPart
{
	GENERATED_BODY()

public:
	UTestDeepPart();

	UPROPERTY()
	TObjectPtr<UTestPart> Inner;
};

USTRUCT()
struct FTestPartList
{
	GENERATED_BODY()

	UPROPERTY(Instanced)
	TArray<TObjectPtr<UTestPart>> Parts;
};

UINTERFACE()
class UTestAnswers : public UInterface
{
	GENERATED_BODY()
};

class ITestAnswers
{
	GENERATED_BODY()

public:
	UFUNCTION(BlueprintNativeEvent)
	int32 Answer(int32 Question) const;
};

/** Made of parts, and answers events. */
UCLASS()
class UTestOwner : public UObject, public ITestAnswers
{
	GENERATED_BODY()

public:
	UTestOwner(const FObjectInitializer& ObjectInitializer);

	UPROPERTY()
	TObjectPtr<UTestPart> Left;

	UPROPERTY()
	TObjectPtr<UTestPart> Right;

	UPROPERTY()
	TObjectPtr<UTestPart> Extra;

	UPROPERTY()
	TObjectPtr<UTestDeepPart> Deep;

	UPROPERTY()
	TArray<FTestPartList> Lists;

	UPROPERTY()
	FString Title = TEXT("native");

	UPROPERTY()
	int32 Count = 10;

	UPROPERTY(Transient)
	int32 Passing = 0;

	/** Gives back how often the text goes into the limit. */
	UFUNCTION(BlueprintNativeEvent)
	int32 Describe(const FString& Text, int32 Limit, FString& OutText);

	UFUNCTION(Exec)
	void SetCount(int32 NewCount, const FString& Why)
	{
		Count = NewCount;
		Title = Why;
	}

	UFUNCTION(Server, Reliable, WithValidation)
	void Server_Pay(int32 Amount);

	UFUNCTION()
	void HandleEvent(int32 Amount, UObject* Sender);

	int32 Answer_Implementation(int32 Question) const override { return Question + Count; }

	// Stands for a connection
	int32 Callspace = FunctionCallspace::Local;
	TArray<FName> RemoteCalls;
	int32 GetFunctionCallspace(UFunction* Function, FFrame* Stack) override { return Callspace; }
	bool CallRemoteFunction(UFunction* Function, void* Parms, FOutParmRec* OutParms, FFrame* Stack) override;
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams(FTestEvent, int32, Amount, UObject*, Sender);

/** Replaces one part, leaves one out, and reaches into a third. */
UCLASS()
class UTestChild : public UTestOwner
{
	GENERATED_BODY()

public:
	UTestChild(const FObjectInitializer& ObjectInitializer);
};

/** Lives in an owner only. */
UCLASS(Within = TestOwner)
class UTestLodger : public UObject
{
	GENERATED_BODY()
};

/** Bodies that content names. */
UCLASS()
class UTestBodies : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static int32 DescribeLoudly(UTestOwner* Self, const FString& Text, int32 Limit, FString& OutText);

	UFUNCTION()
	static void Unfit(UTestOwner* Self, int32 Text) {}
};
