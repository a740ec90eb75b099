#pragma once

#include <functional>

#include "Types.h"

/** What a property's table says about a type: its kind, the described type behind it, and the elements of a container. */
struct FResolvedType
{
	std::string Kind; // an EPropertyKind
	const FTypeInfo* Type = nullptr;
	std::vector<FResolvedType> Inner;
	std::vector<std::string> Flags; // CPF_ names that follow from the type
	std::string Text; // as generated code names it

	bool HasFlag(std::string_view Flag) const;
};

/** Finds out what the types of members and parameters are. Unknown ones are errors. */
class FResolver
{
public:
	explicit FResolver(const FTypeTable& InTypes)
		: Types(InTypes)
	{}

	/** Scope: the class that mentions the type, for delegates declared in it. */
	FResolvedType Resolve(const FTypeRef& Type, const std::string& Scope) const;

	/** The same for a member or parameter: the flags are then all that the property has. */
	FResolvedType Resolve(const FPropertyDecl& Property, const std::string& Scope) const;

private:
	const FTypeTable& Types;

	FResolvedType ResolvePointer(const FTypeRef& Type) const;
	FResolvedType ResolveTemplate(const FTypeRef& Type, const std::string& Scope) const;
	FResolvedType ResolveReference(const FTypeRef& Type, const char* Kind) const;
	static void MoveInstancedFlags(FResolvedType& Container);
	const FTypeInfo& FindClass(const FTypeRef& Type) const;
};

using FErrorHandler = std::function<void(const FHeader&, const FReadError&)>;

/** Completes the module's types once all are known: bases and outer classes. Reports every problem and goes on. */
void LinkTypes(std::vector<FHeader>& Headers, FTypeTable& Types, const FErrorHandler& OnError);
