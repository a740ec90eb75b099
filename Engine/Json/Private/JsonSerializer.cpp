/*
 * Turns JSON text into a tree of FJsonValue objects and back, with nlohmann's library as parser
 * and writer. Reading feeds the parser's events to FJsonValueBuilder, which keeps a stack of open
 * objects and arrays and attaches finished values to the innermost one. Writing copies the tree
 * into an ordered_json and then dumps that. The library works in UTF-8, so strings are converted
 * on the way in and out.
 */
#include "Serialization/JsonSerializer.h"

#include "Containers/StringConv.h"

#include <nlohmann/json.hpp>

namespace
{
	constexpr int32 MaxJsonDepth = 64;

	std::string ToJsonString(const FString& Text)
	{
		// The length is passed explicitly, so that a null character inside the text does not cut
		// it short.
		const FTCHARToUTF8 Utf8(*Text, Text.Len());
		return std::string(Utf8.Get(), Utf8.Length());
	}

	FString FromJsonString(const std::string& Text)
	{
		const FUTF8ToTCHAR Converted(Text.data(), int32(Text.size()));
		return FString(Converted.Length(), Converted.Get());
	}

	/** Builds the values while the parser reads a document. Stops the parser if the values are nested too deeply. */
	class FJsonValueBuilder final : public nlohmann::json::json_sax_t
	{
	public:
		bool null() override { return Add(MakeShared<FJsonValueNull>()); }
		bool boolean(bool bValue) override { return Add(MakeShared<FJsonValueBoolean>(bValue)); }
		// Numbers are kept as doubles, so integers are exact only up to 2^53: 9007199254740993
		// becomes 9007199254740992.
		bool number_integer(number_integer_t Value) override { return Add(MakeShared<FJsonValueNumber>(double(Value))); }
		bool number_unsigned(number_unsigned_t Value) override { return Add(MakeShared<FJsonValueNumber>(double(Value))); }
		bool number_float(number_float_t Value, const string_t&) override { return Add(MakeShared<FJsonValueNumber>(Value)); }
		bool string(string_t& Value) override { return Add(MakeShared<FJsonValueString>(FromJsonString(Value))); }
		bool binary(binary_t&) override { return false; }
		bool start_object(std::size_t) override { return Open(MakeShared<FJsonObject>()); }
		// The scope is popped before Add runs, so the finished object goes into the scope around
		// it and not into itself. Arrays end in the same way.
		bool end_object() override { return Add(MakeShared<FJsonValueObject>(Scopes.Pop().Object)); }
		bool start_array(std::size_t) override { return Open(nullptr); }
		bool end_array() override { return Add(MakeShared<FJsonValueArray>(Scopes.Pop().Elements)); }
		bool parse_error(std::size_t, const std::string&, const nlohmann::json::exception&) override { return false; }
		bool key(string_t& Name) override
		{
			Scopes.Last().Key = FromJsonString(Name);
			return true;
		}

		TSharedPtr<FJsonValue> Root;

	private:
		/** An object that is being read. It is an array while Object is null. */
		struct FScope
		{
			TSharedPtr<FJsonObject> Object;
			FString Key;
			TArray<TSharedPtr<FJsonValue>> Elements;
		};

		bool Open(TSharedPtr<FJsonObject> Object)
		{
			Scopes.AddDefaulted_GetRef().Object = MoveTemp(Object);
			// Returning false makes the parser stop. The 64th open scope is still accepted, the
			// 65th is not.
			return Scopes.Num() <= MaxJsonDepth;
		}

		bool Add(TSharedPtr<FJsonValue> Value)
		{
			if (Scopes.IsEmpty())
			{
				// With no open scope, this is the outermost value of the document, which is
				// complete now.
				Root = MoveTemp(Value);
			}
			else if (FScope& Scope = Scopes.Last(); Scope.Object)
			{
				// The parser reports a name before its value, so Key belongs to this value. If a
				// name occurs twice, the later value replaces the earlier one.
				Scope.Object->Values.Add(Scope.Key, MoveTemp(Value));
			}
			else
			{
				Scope.Elements.Add(MoveTemp(Value));
			}
			return true;
		}

		TArray<FScope> Scopes;
	};

	nlohmann::ordered_json ToOrderedJson(const TSharedPtr<FJsonValue>& Value);

	nlohmann::ordered_json ToOrderedJson(const FJsonObject& Object)
	{
		// The ordered type keeps the members in the order of Values, whereas nlohmann::json would
		// sort them by name.
		nlohmann::ordered_json Json = nlohmann::ordered_json::object();
		for (const auto& Member : Object.Values)
		{
			Json[ToJsonString(Member.Key)] = ToOrderedJson(Member.Value);
		}
		return Json;
	}

	nlohmann::ordered_json ToOrderedJson(const TSharedPtr<FJsonValue>& Value)
	{
		// A null pointer is written as a JSON null, and so is an object value without an object.
		switch (Value ? Value->Type : EJson::Null)
		{
		case EJson::String: return ToJsonString(Value->AsString());
		// This stays a double, so the library writes whole numbers with a fraction: 5 becomes 5.0.
		case EJson::Number: return Value->AsNumber();
		case EJson::Boolean: return Value->AsBool();
		case EJson::Object: return Value->AsObject() ? ToOrderedJson(*Value->AsObject()) : nlohmann::ordered_json();
		case EJson::Array:
		{
			nlohmann::ordered_json Json = nlohmann::ordered_json::array();
			for (const TSharedPtr<FJsonValue>& Element : Value->AsArray())
			{
				Json.push_back(ToOrderedJson(Element));
			}
			return Json;
		}
		default: return nullptr;
		}
	}
}

bool FJsonValue::TryGetString(FString& OutString) const
{
	switch (Type)
	{
	case EJson::String: OutString = StringValue; return true;
	// At least 0 fractional digits are asked for, so 5 gives "5" and 2.5 gives "2.5".
	case EJson::Number: OutString = FString::SanitizeFloat(NumberValue, 0); return true;
	case EJson::Boolean: OutString = LexToString(bBoolValue); return true;
	default: return false;
	}
}

bool FJsonObject::TryGetStringField(const FString& Name, FString& OutString) const
{
	// FindRef gives a null pointer for a missing name. OutString keeps its old content whenever
	// the result is false.
	const TSharedPtr<FJsonValue> Value = Values.FindRef(Name);
	return Value && Value->TryGetString(OutString);
}

bool FJsonSerializer::Deserialize(const TSharedRef<TJsonReader<TCHAR>>& Reader, TSharedPtr<FJsonObject>& OutObject)
{
	FJsonValueBuilder Builder;
	// Root may only be read after a successful parse, which guarantees that an outermost value was
	// added. OutObject stays untouched on failure.
	if (!nlohmann::json::sax_parse(ToJsonString(Reader->Input), &Builder) || Builder.Root->Type != EJson::Object)
	{
		return false;
	}
	OutObject = Builder.Root->AsObject();
	return true;
}

FString FJsonSerializer::Write(const FJsonObject& Object, bool bIndents)
{
	// An indent of 1 means one tab for each level, and -1 puts everything on one line. Invalid
	// UTF-8 is replaced instead of raising an exception.
	return FromJsonString(ToOrderedJson(Object).dump(bIndents ? 1 : -1, '\t', false, nlohmann::json::error_handler_t::replace));
}
