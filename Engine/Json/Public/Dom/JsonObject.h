#pragma once

#include "Dom/JsonValue.h"

/** A JSON object. Its members keep the order in which they were added, and their names are compared without regard to case. */
class ENGINE_API FJsonObject
{
public:
	void SetStringField(const FString& Name, const FString& Value) { Values.Add(Name, MakeShared<FJsonValueString>(Value)); }
	void SetBoolField(const FString& Name, bool bValue) { Values.Add(Name, MakeShared<FJsonValueBoolean>(bValue)); }
	void SetArrayField(const FString& Name, const TArray<TSharedPtr<FJsonValue>>& Value) { Values.Add(Name, MakeShared<FJsonValueArray>(Value)); }
	void SetObjectField(const FString& Name, const TSharedPtr<FJsonObject>& Value) { Values.Add(Name, MakeShared<FJsonValueObject>(Value)); }

	/** Returns false if the member is missing or has no text form. */
	bool TryGetStringField(const FString& Name, FString& OutString) const;

	TMap<FString, TSharedPtr<FJsonValue>> Values;
};
