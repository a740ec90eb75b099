/*
 * Turns type references back into source text and keeps the table by which types are found by
 * name. The table starts with the built-in types; Read adds those of other modules from the text
 * that Write produces, and Add takes further ones. Lookups follow Base by name from entry to
 * entry, so a chain ends at the first base that the table does not know.
 */
#include "Types.h"

#include <algorithm>
#include <filesystem>
#include <sstream>

static bool Contains(const std::vector<std::string>& List, std::string_view Value) { return std::find(List.begin(), List.end(), Value) != List.end(); }

std::string FTypeRef::Text() const
{
	// With a pointer, const belongs to what it points to and is part of the type: "const AFoo*".
	// For a plain value FullText adds it.
	std::string Result = IsConst && Pointers > 0 ? "const " : "";
	Result += Keyword.empty() ? Name : Keyword + " " + Name;
	if (!Arguments.empty())
	{
		Result += "<";
		for (const FTypeRef& Argument : Arguments)
		{
			// Inside the angle brackets the const of a plain value matters again, so it is put
			// back here. Comparing addresses finds the first argument, which gets no comma.
			Result += (&Argument == Arguments.data() ? "" : ", ") + (Argument.IsConst && !Argument.Pointers ? "const " + Argument.Text() : Argument.Text());
		}
		Result += ">";
	}
	return Result + std::string(Pointers, '*');
}

std::string FTypeRef::FullText() const { return (IsConst && Pointers == 0 ? "const " : "") + Text() + (IsRvalue ? "&&" : IsReference ? "&" : ""); }

bool FPropertyDecl::HasFlag(std::string_view Flag) const { return Contains(Flags, Flag); }

bool FFunctionDecl::HasFlag(std::string_view Flag) const { return Contains(Flags, Flag); }

bool FTypeDecl::HasFlag(std::string_view Flag) const { return Contains(Flags, Flag); }

std::string FTypeInfo::Getter() const
{
	std::string Result = "Z_" + Name;
	// AFoo::FOnChanged becomes Z_AFoo_FOnChanged, a valid identifier. Each replacement removes one
	// "::", so the search comes to an end.
	for (size_t At = Result.find("::"); At != std::string::npos; At = Result.find("::"))
	{
		Result.replace(At, 2, "_");
	}
	return Result;
}

bool FTypeDecl::Declares(std::string_view Member) const { return Contains(Info.Kind == ETypeKind::Interface ? NativeMembers : Members, Member); }

FTypeTable::FTypeTable()
{
	// The types that describe types are built by hand.
	static constexpr const char* Intrinsic[][3] = {
		{ "UObject", "", "UObject/Object.h" },
		{ "UField", "UObject", "UObject/Class.h" },
		{ "UStruct", "UField", "UObject/Class.h" },
		{ "UScriptStruct", "UStruct", "UObject/Class.h" },
		{ "UClass", "UStruct", "UObject/Class.h" },
		{ "UFunction", "UStruct", "UObject/Class.h" },
		{ "UEnum", "UField", "UObject/Class.h" },
		{ "UPackage", "UObject", "UObject/Package.h" },
	};
	// UInterface is added apart from the list below because its kind is Interface, not the default
	// Class.
	FTypeInfo Interface;
	Interface.Kind = ETypeKind::Interface;
	Interface.Name = "UInterface";
	Interface.Base = "UObject";
	Interface.Header = "UObject/Interface.h";
	Interface.IsBuiltIn = true;
	Types.emplace(Interface.Name, Interface);
	for (const auto& [Name, Base, Header] : Intrinsic)
	{
		FTypeInfo Info;
		Info.Name = Name;
		Info.Base = Base;
		Info.Header = Header;
		Info.IsBuiltIn = true;
		Types.emplace(Name, Info);
	}
}

// try_emplace leaves an existing entry untouched, so the first type with a name keeps it.
bool FTypeTable::Add(const FTypeInfo& Info) { return Types.try_emplace(Info.Name, Info).second; }

const FTypeInfo* FTypeTable::Find(std::string_view Name) const
{
	const auto Found = Types.find(Name);
	return Found != Types.end() ? &Found->second : nullptr;
}

FTypeInfo* FTypeTable::Find(std::string_view Name)
{
	const auto Found = Types.find(Name);
	return Found != Types.end() ? &Found->second : nullptr;
}

const FTypeInfo* FTypeTable::FindFrom(std::string_view Scope, std::string_view Name) const
{
	for (const FTypeInfo* Class = Find(Scope); Class; Class = Find(Class->Base))
	{
		const std::string Owner = Class->Kind == ETypeKind::Interface ? "I" + Class->Name.substr(1) : Class->Name;
		if (const FTypeInfo* Found = Find(Owner + "::" + std::string(Name)))
		{
			return Found;
		}
	}
	return Find(Name);
}

bool FTypeTable::IsA(const FTypeInfo& Type, std::string_view Base) const
{
	// The walk starts with the type itself, so a type counts as its own base.
	for (const FTypeInfo* Class = &Type; Class; Class = Class->Base.empty() ? nullptr : Find(Class->Base))
	{
		if (Class->Name == Base)
		{
			return true;
		}
	}
	return false;
}

static std::string Join(const std::vector<std::string>& List)
{
	std::string Result;
	for (const std::string& Item : List)
	{
		Result += (Result.empty() ? "" : ",") + Item;
	}
	return Result;
}

static std::vector<std::string> Split(const std::string& Text, char Separator)
{
	std::vector<std::string> Result;
	std::istringstream Stream(Text);
	// getline yields no item behind a last separator: "a,b," gives two items and an empty text
	// gives none.
	for (std::string Item; std::getline(Stream, Item, Separator);)
	{
		Result.push_back(Item);
	}
	return Result;
}

std::string FTypeTable::Write(const std::vector<const FTypeInfo*>& Types)
{
	std::string Result;
	for (const FTypeInfo* Type : Types)
	{
		// One line per type with five fields between tabs: kind as a digit, name, header, base,
		// functions with commas. Read relies on this order.
		Result += std::to_string(int(Type->Kind)) + "\t" + Type->Name + "\t" + Type->Header + "\t" + Type->Base + "\t" + Join(Type->Functions) + "\n";
	}
	return Result;
}

void FTypeTable::Read(const std::string& Text, const std::string& Path)
{
	uint32_t Line = 0;
	for (const std::string& Entry : Split(Text, '\n'))
	{
		++Line;
		std::vector<std::string> Fields = Split(Entry, '\t');
		// A type without functions ends in a tab, which Split turns into four fields. Filling up
		// to five makes the accesses below valid for short lines as well.
		Fields.resize(5);
		// The digits 0 to 5 are ETypeKind from Class to MulticastDelegate; a further kind needs a
		// higher bound here.
		if (Fields[0].size() != 1 || Fields[0][0] < '0' || Fields[0][0] > '5' || Fields[1].empty())
		{
			throw std::runtime_error(Path + ":" + std::to_string(Line) + ": this is no list of types");
		}
		FTypeInfo Info;
		Info.Kind = ETypeKind(Fields[0][0] - '0');
		Info.Name = Fields[1];
		Info.Header = Fields[2];
		Info.Base = Fields[3];
		Info.Functions = Split(Fields[4], ',');
		Add(Info);
		// "UObject/Class.h" is kept as "Class", the form in which HasGeneratedHeader asks.
		HeadersBelow.insert(std::filesystem::path(Info.Header).stem());
	}
}
