#pragma once

#include "CoreMinimal.h"
#include "Misc/TVariant.h"

namespace UE::Online
{
	enum class ESchemaAttributeType : uint8
	{
		None,
		Bool,
		Int64,
		String
	};

	/** The value of an attribute at an online service. A getter may be called only for the type that the value has. */
	class FSchemaVariant
	{
	public:
		FSchemaVariant() = default;
		FSchemaVariant(bool bValue) { Data.Set<bool>(bValue); }
		FSchemaVariant(int64 Value) { Data.Set<int64>(Value); }
		FSchemaVariant(const FString& Value) { Data.Set<FString>(Value); }
		FSchemaVariant(const TCHAR* Value) { Data.Set<FString>(FString(Value)); }

		ESchemaAttributeType GetType() const { return ESchemaAttributeType(Data.GetIndex()); }
		bool GetBoolean() const { return Data.Get<bool>(); }
		int64 GetInt64() const { return Data.Get<int64>(); }
		const FString& GetString() const { return Data.Get<FString>(); }

	private:
		/** The types stand in the order of ESchemaAttributeType. */
		TVariant<FEmptyVariantState, bool, int64, FString> Data;
	};
}
