#pragma once

#include "Dom/JsonObject.h"

/** Writes each member on a line of its own, indented by tabs. */
template<class CharType> struct TPrettyJsonPrintPolicy
{
	static constexpr bool bIndents = true;
};

/** Writes no white space. */
template<class CharType> struct TCondensedJsonPrintPolicy
{
	static constexpr bool bIndents = false;
};

/** The string that receives the document. */
template<class CharType = TCHAR, class PrintPolicy = TPrettyJsonPrintPolicy<CharType>> struct TJsonWriter
{
	FString* Output;
};

template<class CharType = TCHAR, class PrintPolicy = TPrettyJsonPrintPolicy<CharType>> struct TJsonWriterFactory
{
	using FWriter = TJsonWriter<CharType, PrintPolicy>;
	static TSharedRef<FWriter> Create(FString* Output) { return MakeShared<FWriter>(FWriter{ Output }); }
};

/** Holds the text of a document that is to be read. */
template<class CharType = TCHAR> struct TJsonReader
{
	FString Input;
};

template<class CharType = TCHAR> struct TJsonReaderFactory
{
	static TSharedRef<TJsonReader<CharType>> Create(const FString& Input) { return MakeShared<TJsonReader<CharType>>(TJsonReader<CharType>{ Input }); }
};

/** Converts between JSON objects and their text. */
class ENGINE_API FJsonSerializer
{
public:
	/** Returns false if the text is not one JSON object, or is nested more than 64 levels deep. */
	static bool Deserialize(const TSharedRef<TJsonReader<TCHAR>>& Reader, TSharedPtr<FJsonObject>& OutObject);

	template<class PrintPolicy> static bool Serialize(const TSharedRef<FJsonObject>& Object, const TSharedRef<TJsonWriter<TCHAR, PrintPolicy>>& Writer)
	{
		*Writer->Output = Write(*Object, PrintPolicy::bIndents);
		return true;
	}

private:
	static FString Write(const FJsonObject& Object, bool bIndents);
};
