#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "DJSONObject.generated.h"

/** The fields of one telemetry event, in the order in which they were added. */
UCLASS(BlueprintType)
class ZUZEDIVODAV_API UDJSONObject : public UObject
{
	GENERATED_BODY()

public:
	/** Returns null if there is no world. */
	static UDJSONObject* CreateJSONObject(UWorld* World);

	void AddStringField(const FString& Name, const FString& Value) { Fields.Add(Name, Value); }
	void AddIntegerField(const FString& Name, int64 Value) { Fields.Add(Name, LexToString(Value)); }
	void AddNumberField(const FString& Name, double Value) { Fields.Add(Name, FString::SanitizeFloat(Value)); }

	const TMap<FString, FString>& GetFields() const { return Fields; }

private:
	TMap<FString, FString> Fields;
};
