#pragma once

#include "Containers/Array.h"
#include "Containers/UnrealString.h"
#include "Templates/Tuple.h"
#include "UObject/NameTypes.h"

/** One "Key=Value" of a content file. */
struct FContentLine
{
	int32 Number;
	TCHAR Sign; // + . - ! or =
	FString Key;
	int32 Index; // The index in "Key[2]=".
	FString Value;
};

/** A heading and the lines below it. */
struct COREUOBJECT_API FContentSection
{
	int32 Line;
	FString Kind; // Class, Component, Event or Object; in a map: World, Level, Grid, Actor or Component.
	FString Name;
	TArray<TPair<FName, FString>> Words; // The Name=Value pairs of the heading.
	TArray<FContentLine> Lines;

	FString FindWord(const TCHAR* Word) const;
};

/** A content file, parsed into headings and lines. */
class COREUOBJECT_API FContentFile
{
public:
	FString PackageName;
	FString Filename;
	TArray<FContentSection> Sections;

	struct FMistake
	{
		int32 Line;
		FString Message;
	};

	/** Parses the text. Errors are collected in OutMistakes, and parsing continues after each. */
	void Parse(const FString& Text, TArray<FMistake>& OutMistakes);

private:
	static bool ParseHeading(const FString& Line, FContentSection& Out, FString& OutMistake);
	static bool ParseLine(const FString& Line, FContentLine& Out, FString& OutMistake);
};
