#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "ZUZedivodav.generated.h"

class UDJSONObject;

/** An event that the game has submitted. */
struct FTelemetryEvent
{
	FString Name;
	TMap<FString, FString> Fields;
};

/**
 * The usage telemetry of the process. It keeps states and the newest events in memory,
 * where a test or an operator can read them. Nothing is sent to other machines.
 */
UCLASS()
class ZUZEDIVODAV_API UZUZedivodav : public UObject
{
	GENERATED_BODY()

public:
	static UZUZedivodav* CreateTelemetryInstance(UObject* Outer);
	/** Stops the recording for good. */
	void DestroyTelemetryInstance();

	// Sets the platform. Call it before Start. Returns false for an empty text.
	bool SetOnlinePlatformIdentifier(const FString& Identifier);
	bool SetOnlinePlatformUserId(const FString& UserId);

	/** Starts the recording. Returns false if it has already been started, or if the name or the version is empty. */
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
	TArray<FTelemetryEvent> Events; // the oldest first
	FString PlatformIdentifier;
	FString PlatformUserId;
	bool bIsRunning = false;
};
