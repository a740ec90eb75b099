#pragma once

#include "Containers/Array.h"
#include "Containers/UnrealString.h"
#include "UObject/NameTypes.h"

class FOutputDevice;
class UObject;

/**
 * Reads the text of one value: what it may refer to, where it stands, and the mistakes found so far.
 *
 * Configuration, content files, console lines and tests all use one grammar: words and numbers as they stand, "quoted texts" with
 * \ escapes, structures as (A=1,B=(C=2)), lists as (1,2,3), maps as ((Key,Value),…). A mistake is reported with the path of the
 * member and what was expected there; the rest of the value is still read.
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

	/** For the members of an object that the value makes: the same place and errors, but its own outer. */
	FPropertyTextReader Inside(UObject* NewOwner) const
	{
		FPropertyTextReader Result(NewOwner, PortFlags, Errors);
		Result.Path = Path;
		Result.NumBrackets = NumBrackets;
		return Result;
	}
	void TakeMistakes(const FPropertyTextReader& Other) { NumMistakes += Other.NumMistakes; }

	/** Reports what is wrong at this place. Returns null, for "return Reader.Fail(…)". */
	const TCHAR* Fail(const TCHAR* Where, const FString& Expected);

	/** Reports something that does not fit and is passed over. */
	void Warn(const FString& Message);

	/** Names the member or element that is read until the end of the scope. */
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

	/** Stands for the brackets around members or elements, until the end of the scope. */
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

	/** A text that is the whole value needs no quotes and may hold any character. */
	bool IsWholeValue() const;

	/** Lists and structures deeper than this are a mistake, not a stack overflow. */
	static constexpr int32 MaxDepth = 64;
	bool IsTooDeep() const { return NumBrackets > MaxDepth; }

	static const TCHAR* SkipSpace(const TCHAR* Buffer);

	/** Passes over one value of any kind, up to the ',' or ')' that ends it. */
	static const TCHAR* SkipValue(const TCHAR* Buffer);

	/** Reads a "quoted text" with its escapes, or a bare word up to ',' ')' or the end. Null if a quote is not closed. */
	static const TCHAR* ReadText(const TCHAR* Buffer, FString& Out);

	/** Reads letters, digits and _ . Returns the start if there are none. */
	static const TCHAR* ReadIdentifier(const TCHAR* Buffer, FString& Out);

	/** The text in quotes, with escapes, as ReadText takes it. */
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
