#pragma once

#include "Types.h"

/** One entry in the brackets of a markup macro: a word, or a word with a value or a list of values. */
struct FSpecifier
{
	std::string Name;
	std::vector<std::string> Values;
	bool HasValue = false;
	uint32_t Line = 0;

	std::string Value() const;
};

/** What stands in the brackets of a markup macro. */
struct FSpecifiers
{
	std::vector<FSpecifier> List;
	FMetaList Meta;
};

// Each turns specifiers into flags and metadata; an unknown one is an error.
void ApplySpecifiers(const FSpecifiers& Specifiers, FPropertyDecl& Property, bool IsInStruct);
void ApplySpecifiers(const FSpecifiers& Specifiers, FFunctionDecl& Function);
void ApplySpecifiers(const FSpecifiers& Specifiers, FTypeDecl& Type);
