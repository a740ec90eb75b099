#pragma once

#include "CoreMinimal.h"
#include "GameplayTagContainer.h"
#include "Subsystems/GameInstanceSubsystem.h"
#include "GameplayEventsSubsystem.generated.h"

class APlayerController;

/** Something that a player has done, and that achievements may count. */
USTRUCT(BlueprintType)
struct GAMEPLAYEVENTS_API FGameplayEvent
{
	GENERATED_BODY()

	FGameplayEvent() = default;
	FGameplayEvent(const FGameplayTag& InTag, APlayerController* Instigator, int32 InValue = 0);
	FGameplayEvent(const FGameplayTag& InTag, const TArray<APlayerController*>& InInstigators, int32 InValue = 0);

	UPROPERTY(BlueprintReadWrite, Category=Event)
	FGameplayTag Tag;

	TArray<TWeakObjectPtr<APlayerController>> Instigators;

	UPROPERTY(BlueprintReadWrite, Category=Event)
	int32 Value = 0;

	/** The payload of an event that carries a text, such as an error. */
	UPROPERTY(BlueprintReadWrite, Category=Event)
	FString StringValue;
};

/** Passes gameplay events on to listeners, and keeps the newest ones. Nothing is sent to other machines. */
UCLASS()
class GAMEPLAYEVENTS_API UGameplayEventsSubsystem : public UGameInstanceSubsystem
{
	GENERATED_BODY()

public:
	static constexpr int32 MaxEvents = 256;

	void DispatchGameplayEvent(const FGameplayEvent& Event);

	DECLARE_MULTICAST_DELEGATE_OneParam(FOnGameplayEvent, const FGameplayEvent&);
	FOnGameplayEvent OnGameplayEvent;

	/** Returns the events, the oldest first. */
	const TArray<FGameplayEvent>& GetEvents() const { return Events; }

private:
	TArray<FGameplayEvent> Events;
};
