#pragma once

#include "CoreMinimal.h"

class FJsonObject;

enum class EJson
{
	Null,
	String,
	Number,
	Boolean,
	Array,
	Object
};

/** One value of a JSON document. Each subclass creates the values of one type. */
class ENGINE_API FJsonValue
{
public:
	virtual ~FJsonValue() = default;

	/** Gets a string, or the text of a number or a boolean. Returns false for other types. */
	bool TryGetString(FString& OutString) const;

	// Each of these returns an empty value if this value has another type.
	const FString& AsString() const { return StringValue; }
	double AsNumber() const { return NumberValue; }
	bool AsBool() const { return bBoolValue; }
	const TArray<TSharedPtr<FJsonValue>>& AsArray() const { return ArrayValue; }
	const TSharedPtr<FJsonObject>& AsObject() const { return ObjectValue; }

	EJson Type = EJson::Null;

protected:
	FString StringValue;
	double NumberValue = 0.0;
	bool bBoolValue = false;
	TArray<TSharedPtr<FJsonValue>> ArrayValue;
	TSharedPtr<FJsonObject> ObjectValue;
};

class FJsonValueNull : public FJsonValue
{};

class FJsonValueString : public FJsonValue
{
public:
	explicit FJsonValueString(FString Value)
	{
		Type = EJson::String;
		StringValue = MoveTemp(Value);
	}
};

class FJsonValueNumber : public FJsonValue
{
public:
	explicit FJsonValueNumber(double Value)
	{
		Type = EJson::Number;
		NumberValue = Value;
	}
};

class FJsonValueBoolean : public FJsonValue
{
public:
	explicit FJsonValueBoolean(bool bValue)
	{
		Type = EJson::Boolean;
		bBoolValue = bValue;
	}
};

class FJsonValueArray : public FJsonValue
{
public:
	explicit FJsonValueArray(TArray<TSharedPtr<FJsonValue>> Value)
	{
		Type = EJson::Array;
		ArrayValue = MoveTemp(Value);
	}
};

class FJsonValueObject : public FJsonValue
{
public:
	explicit FJsonValueObject(TSharedPtr<FJsonObject> Value)
	{
		Type = EJson::Object;
		ObjectValue = MoveTemp(Value);
	}
};
