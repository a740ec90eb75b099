/*
 * Fills a reflected struct from JSON text by way of Unreal's property text. The document is
 * parsed, each field is matched to a property by name, and its value is rewritten as text that the
 * property imports itself. No code for single property types is needed, except that maps use
 * another notation than structs.
 */
#include "JsonObjectConverter.h"

#include "Containers/StringConv.h"
#include "CoreGlobals.h"
#include "UObject/Class.h"
#include "UObject/UnrealType.h"

#include <nlohmann/json.hpp>

DEFINE_LOG_CATEGORY_STATIC(LogJson, Log, All);

namespace
{
	using FJson = nlohmann::json;

	/** Converts a JSON value into the text form that properties read. */
	FString ToPropertyText(const FJson& Value, bool bIsMap)
	{
		FString Text;
		switch (Value.type())
		{
		case FJson::value_t::string:
			Text = FString(UTF8_TO_TCHAR(Value.get_ref<const std::string&>().c_str())).ReplaceCharWithEscapedChar();
			return TEXT("\"") + Text + TEXT("\"");
		case FJson::value_t::array:
			for (const FJson& Element : Value)
			{
				// No value has an empty text form, so an empty Text means that this is the first
				// element.
				Text += (Text.IsEmpty() ? TEXT("") : TEXT(",")) + ToPropertyText(Element, false);
			}
			return TEXT("(") + Text + TEXT(")");
		case FJson::value_t::object:
			for (const auto& [Key, Element] : Value.items())
			{
				const FString Name = UTF8_TO_TCHAR(Key.c_str());
				Text += Text.IsEmpty() ? TEXT("") : TEXT(",");
				// For {"a":1}, a map gets (("a",1)) and a struct gets (a=1).
				Text += bIsMap ? TEXT("(") + ToPropertyText(FJson(Key), false) + TEXT(",") + ToPropertyText(Element, false) + TEXT(")")
							   : Name + TEXT("=") + ToPropertyText(Element, false);
			}
			return TEXT("(") + Text + TEXT(")");
		case FJson::value_t::null: return TEXT("None");
		default: return UTF8_TO_TCHAR(Value.dump().c_str()); // numbers and booleans have the same text form in both
		}
	}
}

FString FJsonObjectConverter::StandardizeCase(const FString& StringIn)
{
	// For example, "UserID" becomes "userID" and then "userId".
	return (StringIn.Left(1).ToLower() + StringIn.RightChop(1)).Replace(TEXT("ID"), TEXT("Id"), ESearchCase::CaseSensitive);
}

bool FJsonObjectConverter::JsonObjectStringToUStruct(const FString& JsonString, const UScriptStruct* Struct, void* OutStruct)
{
	const FTCHARToUTF8 Utf8(*JsonString);
	// The last argument turns exceptions off. Malformed text gives a discarded value, which fails
	// the check for an object below.
	const FJson Json = FJson::parse(Utf8.Get(), Utf8.Get() + Utf8.Length(), nullptr, false);
	if (!Json.is_object())
	{
		UE_LOG(LogJson, Warning, TEXT("This is not a JSON object: %s"), *JsonString.Left(100));
		return false;
	}
	for (const auto& [Key, Value] : Json.items())
	{
		// FNAME_Find adds no new names for unknown fields. Names are compared without regard to
		// case, so "userId" finds UserID.
		const FProperty* const Property = Struct->FindPropertyByName(FName(UTF8_TO_TCHAR(Key.c_str()), FNAME_Find));
		if (Property && !Property->ImportText_InContainer(*ToPropertyText(Value, CastField<FMapProperty>(Property) != nullptr), OutStruct, nullptr, 0))
		{
			UE_LOG(LogJson, Warning, TEXT("The JSON value of %s does not fit %s"), *Property->GetName(), *Struct->GetName());
			// Fields that were imported before this one stay written in the struct.
			return false;
		}
	}
	return true;
}
