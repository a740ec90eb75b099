#pragma once

#include "UObject/PropertyText.h"
#include "UObject/UnrealType.h"

#define IMPLEMENT_FIELD(TClass, TypeName) \
	FFieldClass* TClass::StaticClass() \
	{ \
		static FFieldClass Class(TypeName, StaticCastFlag, Super::StaticClass()); \
		return &Class; \
	}

/** Reads (Member=Value,Member[2]=Value,…) into a structure or object. */
const TCHAR* ImportMembers(const TCHAR* Buffer, const UStruct* Type, void* Container, FPropertyTextReader& Reader);

/** Writes the members that differ from the defaults, or all if there are none. */
void ExportMembers(
	FString& ValueStr, const UStruct* Type, const void* Container, const void* Defaults, UObject* Parent, int32 PortFlags, UObject* ExportRootScope);

/** Memory for one value of a property: a default value, destroyed at the end of the scope. */
class FPropertyTempValue
{
public:
	explicit FPropertyTempValue(const FProperty* InProperty);
	~FPropertyTempValue();
	FPropertyTempValue(const FPropertyTempValue&) = delete;
	FPropertyTempValue& operator=(const FPropertyTempValue&) = delete;

	void* Get() const { return Value; }

private:
	const FProperty* Property;
	void* Value;
	alignas(16) uint8 Inline[64];
};
