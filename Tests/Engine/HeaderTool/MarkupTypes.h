/*
 * Declares enumerations, delegates, structures, an interface and classes in many of the spellings
 * that reflection markup permits. UMarkup derives from UMarkupBase and implements IMarkupTalker,
 * and its members refer by name to what it inherits, such as OnRep_Mode and FOnScoped.
 * UMarkupAnswers repeats three of the events as static functions that take the object as their
 * first parameter.
 */
#pragma once

#include "Containers/EnumAsByte.h"
#include "Containers/Map.h"
#include "Containers/Set.h"
#include "CoreMinimal.h"
#include "Misc/Optional.h"
#include "UObject/Interface.h"
#include "UObject/Object.h"
#include "UObject/SoftObjectPtr.h"
#include "UObject/ScriptInterface.h"
#include "Templates/SubclassOf.h"

#include "MarkupTypes.generated.h"

// FMarkupNine takes a UMarkup*, so the name has to be known before the class is declared.
class UMarkup;
struct FMarkupItem;

/** Every form of an enumeration. */
UENUM(BlueprintType)
enum class EMarkupMode : uint8
{
	// The text holds a comma and escaped quotes, so it cannot be split at the first comma or ended
	// at the first quote.
	Slow UMETA(DisplayName = "Slow, \"very\""),
	Fast = 5,
	// The value has to be worked out from an earlier enumerator: Slow is 0, Fast 5, Faster 6, and
	// Max follows with 7.
	Faster = (Fast + 1),
	Max UMETA(Hidden),
};

UENUM(meta = (Bitflags))
enum EMarkupPlain
{
	MP_One = 1 << 0,
	MP_Two = 1 << 1
};

UENUM()
namespace EMarkupSpace
{
	// The enumeration proper is EMarkupSpace::Type; the namespace only scopes its names. Local is
	// -1, so World, which has no value of its own, is 0.
	enum Type : int
	{
		Local = -1,
		World
	};

	inline bool IsLocal(Type Space) { return Space == Local; }
}

DECLARE_DYNAMIC_DELEGATE(FMarkupNoParams);
DECLARE_DYNAMIC_DELEGATE_RetVal_OneParam(bool, FMarkupQuestion, FName, Subject);
DECLARE_DYNAMIC_MULTICAST_DELEGATE_NineParams(
	FMarkupNine, int32, A, float, B, UMarkup*, C, const FString&, D, EMarkupMode, E, bool, F, const TArray<int32>&, G, FName, H, double, I);

USTRUCT(BlueprintType)
struct FMarkupItem
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, SaveGame, Category = "Items|All")
	int32 Count = 0;

	UPROPERTY(NotReplicated)
	TArray<FName> Names;

	// Shares its byte with bSecond, so an offset alone does not tell the two apart; each also
	// needs its bit.
	UPROPERTY()
	uint8 bFirst : 1 = 0;

	UPROPERTY()
	uint8 bSecond : 1 = 0;

	// Has no UPROPERTY and so is not described, yet it takes up room between members that are.
	int64 Unmarked = 0;

private:
	UPROPERTY()
	int32 Hidden_DEPRECATED = 0;
};

USTRUCT()
struct FMarkupBigItem : public FMarkupItem
{
	GENERATED_BODY()

	UPROPERTY()
	TMap<FName, FMarkupItem> ByName;
};

UINTERFACE(MinimalAPI, meta = (CannotImplementInterfaceInBlueprint))
class UMarkupTalker : public UInterface
{
	GENERATED_BODY()
};

class IMarkupTalker
{
	GENERATED_BODY()

public:
	UFUNCTION(BlueprintNativeEvent, Category = "Talk")
	int32 Talk(const FString& Words, TArray<int32>& OutLengths) const;

	UFUNCTION(BlueprintImplementableEvent)
	bool Listen(UObject* Speaker);

	// Has to come before Notify, which takes it as a parameter.
	DECLARE_DYNAMIC_DELEGATE_OneParam(FHeard, FName, Word);

	UFUNCTION(BlueprintNativeEvent)
	void Notify(FHeard Callback);
};

/** Declares its constructor by the old macro, and a delegate of its own. */
UCLASS(Abstract, Config = Markup, DefaultConfig, HideCategories = (Object, Actor), meta = (ToolTip = "One " "line", ShortTip))
class UMarkupBase : public UObject
{
	// Declares the constructor with an FObjectInitializer, which MarkupTypes.cpp defines.
	GENERATED_UCLASS_BODY()

	DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam(FOnScoped, int32, Value);

	UPROPERTY(BlueprintAssignable)
	FOnScoped OnScoped;

	// UMarkup names this function for its member Mode, so the lookup has to reach into base
	// classes. The parameter receives the value from before the change.
	UFUNCTION()
	virtual void OnRep_Mode(EMarkupMode Old) { LastMode = Old; }

	EMarkupMode LastMode = EMarkupMode::Max;
};

/** Every kind of member and function. */
UCLASS()
class UMarkup : public UMarkupBase, public IMarkupTalker
{
	GENERATED_BODY()

public:
	UMarkup();

	// Hides the function of the base class, so it has to call Super, or references reported there
	// would be lost.
	static void AddReferencedObjects(UObject* InThis, FReferenceCollector& Collector) { Super::AddReferencedObjects(InThis, Collector); }

	int32 Talk_Implementation(const FString& Words, TArray<int32>& OutLengths) const override;

	// Functions

	UFUNCTION(BlueprintCallable, Category = "Markup", meta = (WorldContext = "Object"))
	static FMarkupItem Make(UObject* Object, int32 Count, const FString& Name = TEXT("None"), float Scale = 1.5f);

	UFUNCTION(BlueprintPure)
	FORCEINLINE int32 GetSecret() const { return Secret; }

	// A plain reference that is not const counts as an output; UPARAM(ref) makes Items an input as
	// well. OutOther stays a pure output.
	UFUNCTION(BlueprintNativeEvent)
	bool Decide(const FMarkupItem& Item, UPARAM(ref) TArray<FMarkupItem>& Items, class UMarkup*& OutOther);

	UFUNCTION(BlueprintImplementableEvent)
	int32 Answer(FName Question) const;

	// WithValidation asks for Server_Set_Validate besides Server_Set_Implementation; it refuses
	// negative values and accepts 0.
	UFUNCTION(Server, Reliable, WithValidation)
	void Server_Set(int32 Value, const TArray<FMarkupItem>& Items);

	UFUNCTION(NetMulticast, Unreliable)
	void Multicast_Nothing();

	UFUNCTION(Exec)
	void Shout(const FString& Text) { Shouted = Text; }

	UFUNCTION()
	void HandleScoped(int32 Value) { Secret = Value; }

	// Members

	UPROPERTY(ReplicatedUsing = OnRep_Mode, EditAnywhere, BlueprintReadOnly, meta = (ClampMin = -1.5, AllowPrivateAccess))
	EMarkupMode Mode = EMarkupMode::Fast;

	UPROPERTY()
	TEnumAsByte<EMarkupSpace::Type> Space{ EMarkupSpace::World };

	UPROPERTY(Config, GlobalConfig)
	double Speed = 1.0;

	UPROPERTY(Instanced)
	TArray<TObjectPtr<class UMarkup>> Owned;

	// The type runs over several lines, with a comma and a comment inside its angle brackets, so
	// neither a line end nor a comma ends it.
	UPROPERTY(Transient, DuplicateTransient)
	TMap<TObjectPtr<UObject>, // a comment between
		FMarkupItem>
		PerObject;

	UPROPERTY(CustomSerialization)
	int32 Fixed[4] = { 1, 2, 3, 4 };

	UPROPERTY()
	TSubclassOf<UMarkupBase> Class;

	UPROPERTY()
	TSoftObjectPtr<UMarkup> Soft;

	UPROPERTY()
	TSoftClassPtr<class UMarkup> SoftClass;

	UPROPERTY()
	TWeakObjectPtr<UObject> Weak;

	UPROPERTY()
	TScriptInterface<IMarkupTalker> Talker;

	UPROPERTY()
	TOptional<int32> Perhaps;

	UPROPERTY()
	TSet<FName> Tags;

	UPROPERTY()
	FMarkupQuestion Question;

	UPROPERTY()
	FOnScoped OnAgain;

#if WITH_EDITORONLY_DATA
	UPROPERTY()
	int32 OnlyInTheEditor;
#endif

	UPROPERTY()
	const UClass* AnyClass = nullptr;

	FString Shouted;

private:
	// Private, so outsiders read it through GetSecret. Server_Set, Multicast_Nothing and
	// HandleScoped change it.
	UPROPERTY(SaveGame) mutable int32 Secret = 42;
};

/** What content may answer to the events of UMarkup. */
UCLASS(Abstract)
class UMarkupAnswers : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static bool Decide(UMarkup* Self, const FMarkupItem& Item, TArray<FMarkupItem>& Items, UMarkup*& OutOther);

	UFUNCTION()
	static int32 Answer(const UMarkup* Self, FName Question) { return Self->GetSecret(); }

	UFUNCTION()
	static int32 Talk(const UObject* Self, const FString& Words, TArray<int32>& OutLengths)
	{
		// Neither result can come from UMarkup::Talk_Implementation on an empty array, which adds
		// a length of at least 0 and returns 1, so a caller can tell which of the two ran.
		OutLengths.Add(-1);
		return 99;
	}
};
