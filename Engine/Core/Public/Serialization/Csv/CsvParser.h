#pragma once

#include "Containers/UnrealString.h"

/**
 * Rows and cells of a text with comma-separated values.
 *
 * A cell in quotes may hold commas, line ends and doubled quotes. Cells point into the parser and end with it.
 */
class CORE_API FCsvParser
{
public:
	using FRows = TArray<TArray<const TCHAR*>>;

	explicit FCsvParser(FString SourceString);

	const FRows& GetRows() const { return Rows; }

private:
	FString Buffer;
	FRows Rows;
};
