#pragma once

#include "GameplayTagContainer.h"
#include "InputCoreTypes.h"
#include "UObject/Object.h"
#include "EnhancedInputUserSettings.generated.h"

class UInputMappingContext;

/** Which of the keys of a mapping name is meant. The first slot holds the keyboard and mouse key, and is the only one that a player can change. */
enum class EPlayerMappableKeySlot : uint8
{
	First
};

/** A key that a player has chosen. */
struct FMapPlayerKeyArgs
{
	FName MappingName;
	EPlayerMappableKeySlot Slot = EPlayerMappableKeySlot::First;
	/** A key that is not valid leaves the mapping without a key. */
	FKey NewKey;
};

/** The keys that a local player has chosen in place of the default ones. They are kept in memory only, and take effect at the next rebuild. */
UCLASS(Transient)
class ENHANCEDINPUT_API UEnhancedInputUserSettings : public UObject
{
	GENERATED_BODY()

public:
	/** Makes the mapping names of a context known to MapPlayerKey. Returns false if the context is null or already registered. */
	bool RegisterInputMappingContext(const UInputMappingContext* IMC);
	bool IsMappingContextRegistered(const UInputMappingContext* IMC) const { return RegisteredMappingContexts.Contains(IMC); }
	/** Stores the key, unless no registered context has the mapping name. In that case it adds a tag to FailureReason. */
	void MapPlayerKey(const FMapPlayerKeyArgs& InArgs, FGameplayTagContainer& FailureReason);

private:
	friend class IEnhancedInputSubsystemInterface;

	UPROPERTY()
	TArray<TObjectPtr<const UInputMappingContext>> RegisteredMappingContexts;

	TMap<FName, FKey> PlayerMappedKeys;
};
