#pragma once

#include "Containers/UnrealString.h"

/**
 * Splits a text with comma-separated values into rows and cells.
 *
 * A cell in quotes may contain commas, line ends and doubled quotes. The cells point to memory of the parser.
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
