#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "ZUZedivodav.generated.h"

class UDJSONObject;

/** One submitted event. */
struct FTelemetryEvent
{
	FString Name;
	TMap<FString, FString> Fields;
};

/**
 * The process's usage telemetry. It keeps states and the newest events in memory, where a test or an operator may read them;
 * nothing leaves the machine.
 */
UCLASS()
class ZUZEDIVODAV_API UZUZedivodav : public UObject
{
	GENERATED_BODY()

public:
	static UZUZedivodav* CreateTelemetryInstance(UObject* Outer);
	/** Nothing is recorded from here on. */
	void DestroyTelemetryInstance();

	// Before the start. False for an empty text.
	bool SetOnlinePlatformIdentifier(const FString& Identifier);
	bool SetOnlinePlatformUserId(const FString& UserId);

	/** Once; with both a name and a version. */
	bool Start(const FString& GameName, const FString& Version);
	bool IsRunning() const { return bIsRunning; }

	void SetStateString(const FString& Name, const FString& Value);
	void SetStateBool(const FString& Name, bool Value) { SetStateString(Name, Value ? TEXT("true") : TEXT("false")); }
	void SetStateInteger(const FString& Name, int64 Value) { SetStateString(Name, LexToString(Value)); }
	void SubmitJSONObject(const FString& EventName, const UDJSONObject* Object);

	const TMap<FString, FString>& GetStates() const { return States; }
	const TArray<FTelemetryEvent>& GetEvents() const { return Events; }
	const FString& GetOnlinePlatformIdentifier() const { return PlatformIdentifier; }

	static constexpr int32 MaxEvents = 256;

private:
	TMap<FString, FString> States;
	TArray<FTelemetryEvent> Events; // oldest first
	FString PlatformIdentifier;
	FString PlatformUserId;
	bool bIsRunning = false;
};
