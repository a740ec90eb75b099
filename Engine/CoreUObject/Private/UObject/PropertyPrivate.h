#pragma once

#include "UObject/PropertyText.h"
#include "UObject/UnrealType.h"

#define IMPLEMENT_FIELD(TClass, TypeName) \
	FFieldClass* TClass::StaticClass() \
	{ \
		static FFieldClass Class(TypeName, StaticCastFlag, Super::StaticClass()); \
		return &Class; \
	}

/** Creates the property of a container's elements. It has the offset 0, and the same flags for instanced objects as the container. */
FProperty* CreateElementProperty(FProperty* Container, const ReflectedTypes::FProperty& ContainerTable, int32 Index = 0);

/** Reads members that are written as (Member=Value,Member[2]=Value,…) into a struct or object. */
const TCHAR* ImportMembers(const TCHAR* Buffer, const UStruct* Type, void* Container, FPropertyTextReader& Reader);

/** Writes the members that differ from the defaults, or all of them if Defaults is null. */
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
