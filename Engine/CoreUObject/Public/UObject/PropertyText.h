#pragma once

#include "Containers/Array.h"
#include "Containers/UnrealString.h"
#include "UObject/NameTypes.h"

class FOutputDevice;
class UObject;

/**
 * The context for parsing the text of one value: its owner, the path of the current member, and the errors found so far.
 *
 * Configuration, content files, console lines and tests all use one grammar: bare words and numbers, "quoted texts" with \ escapes, structs as
 * (A=1,B=(C=2)), lists as (1,2,3), maps as ((Key,Value),…). An error is reported with the path of the member and what was expected there; the rest of
 * the value is still read.
 */
class COREUOBJECT_API FPropertyTextReader
{
public:
	UObject* const Owner; // outer of instanced objects, and the start of relative object names
	const int32 PortFlags;

	FPropertyTextReader(UObject* InOwner, int32 InPortFlags, FOutputDevice* InErrors)
		: Owner(InOwner)
		, PortFlags(InPortFlags)
		, Errors(InErrors)
	{}

	int32 GetNumMistakes() const { return NumMistakes; }

	/** Returns a reader for the members of an instanced object in the value. It has the same path and error output, but a new owner. */
	FPropertyTextReader Inside(UObject* NewOwner) const
	{
		FPropertyTextReader Result(NewOwner, PortFlags, Errors);
		Result.Path = Path;
		Result.NumBrackets = NumBrackets;
		return Result;
	}
	void TakeMistakes(const FPropertyTextReader& Other) { NumMistakes += Other.NumMistakes; }

	/** Reports a syntax error at Where. Returns null, so that callers can write "return Reader.Fail(…)". */
	const TCHAR* Fail(const TCHAR* Where, const FString& Expected);

	/** Reports something that does not fit and is skipped. */
	void Warn(const FString& Message);

	/** Adds a member or element to the path shown in errors, until the end of the scope. */
	class COREUOBJECT_API FScope
	{
	public:
		FScope(FPropertyTextReader& InReader, const FName& Member)
			: Reader(InReader)
		{
			Reader.Path.Add({ Member, INDEX_NONE });
		}
		FScope(FPropertyTextReader& InReader, int32 Element)
			: Reader(InReader)
		{
			Reader.Path.Add({ FName(), Element });
		}
		~FScope() { Reader.Path.Pop(); }

	private:
		FPropertyTextReader& Reader;
	};

	/** Counts one level of brackets around members or elements, until the end of the scope. */
	class COREUOBJECT_API FBrackets
	{
	public:
		explicit FBrackets(FPropertyTextReader& InReader)
			: Reader(InReader)
		{
			++Reader.NumBrackets;
		}
		~FBrackets() { --Reader.NumBrackets; }

	private:
		FPropertyTextReader& Reader;
	};

	/** Returns whether the current text is the whole value. Such a text needs no quotes and may contain any character. */
	bool IsWholeValue() const;

	/** The deepest allowed nesting of lists and structs. Anything deeper is reported as an error, so that it cannot overflow the stack. */
	static constexpr int32 MaxDepth = 64;
	bool IsTooDeep() const { return NumBrackets > MaxDepth; }

	static const TCHAR* SkipSpace(const TCHAR* Buffer);

	/** Skips one value of any type, up to the ',' or ')' that ends it. */
	static const TCHAR* SkipValue(const TCHAR* Buffer);

	/** Reads a "quoted text" with its escapes, or a bare word up to ',' ')' or the end. Null if a quote is not closed. */
	static const TCHAR* ReadText(const TCHAR* Buffer, FString& Out);

	/** Reads letters, digits and underscores. Returns Buffer unchanged if there are none. */
	static const TCHAR* ReadIdentifier(const TCHAR* Buffer, FString& Out);

	/** Returns the text in quotes and with escapes, in the form that ReadText parses. */
	static FString Quote(const FString& Text);

private:
	struct FPathPart
	{
		FName Member;
		int32 Element;
	};

	FString GetPath() const;

	FOutputDevice* Errors;
	TArray<FPathPart> Path;
	int32 NumMistakes = 0;
	int32 NumBrackets = 0;
};
