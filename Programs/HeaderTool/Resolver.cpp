/*
 * Turns type references into kinds, table entries and flags, and completes and checks the
 * declarations of a module. LinkTypes drives this in two passes: the first links the bases of all
 * types, the second checks constructors, outer classes, members and parameters, partly by climbing
 * those bases. A member is resolved from its declaration to its type reference, then by pointer,
 * template, built-in name or type table; template arguments come back to Resolve. Problems are
 * thrown as FReadError and caught per step in LinkTypes, so one bad member does not hide the next.
 * The type table is shared throughout and must already hold the module's types.
 */
#include "Resolver.h"

#include <algorithm>
#include <map>

bool FResolvedType::HasFlag(std::string_view Flag) const { return std::find(Flags.begin(), Flags.end(), Flag) != Flags.end(); }

// Keeps flags in the order of their first mention, each one once, so a flag that follows from the
// type and is also given by a specifier is not repeated.
static void AddFlag(std::vector<std::string>& Flags, std::string_view Flag)
{
	if (std::find(Flags.begin(), Flags.end(), Flag) == Flags.end())
	{
		Flags.emplace_back(Flag);
	}
}

// The order of the tests matters: pointers go first, so int32* is looked up as a class and refused
// instead of passing as an Int32. Templates come next, then built-in names, and only then the type
// table.
FResolvedType FResolver::Resolve(const FTypeRef& Type, const std::string& Scope) const
{
	// Several spellings share a kind, such as int and int32, while Text keeps the one that was
	// written.
	static const std::map<std::string_view, const char*> Values = { { "int8", "Int8" }, { "int16", "Int16" }, { "int32", "Int32" }, { "int64", "Int64" },
		{ "int", "Int32" }, { "uint8", "UInt8" }, { "uint16", "UInt16" }, { "uint32", "UInt32" }, { "uint64", "UInt64" }, { "unsigned int", "UInt32" },
		{ "float", "Float" }, { "double", "Double" }, { "bool", "Bool" }, { "FName", "Name" }, { "FString", "String" }, { "FText", "Text" } };

	FResolvedType Result;
	Result.Text = Type.Text();
	if (Type.Pointers > 0)
	{
		return ResolvePointer(Type);
	}
	if (!Type.Arguments.empty())
	{
		return ResolveTemplate(Type, Scope);
	}
	if (const auto Found = Values.find(Type.Name); Found != Values.end())
	{
		Result.Kind = Found->second;
		return Result;
	}

	Result.Type = Types.FindFrom(Scope, Type.Name);
	if (!Result.Type)
	{
		// A name that is not found whole may be an enumeration wrapped in a namespace: EFoo::Type
		// is cut at the last "::" and EFoo is looked up. Only an enumeration is accepted this way;
		// a class or structure in front of the "::" leaves the type unknown.
		const size_t Colon = Type.Name.rfind("::"); // EFoo::Type
		Result.Type = Colon == std::string::npos ? nullptr : Types.Find(std::string_view(Type.Name).substr(0, Colon));
		if (Result.Type && Result.Type->Kind != ETypeKind::Enum)
		{
			Result.Type = nullptr;
		}
	}
	if (!Result.Type)
	{
		throw FReadError(Type.Line, "unknown type '" + Type.Name + "'; is it marked, and does the module link the one that declares it?");
	}
	switch (Result.Type->Kind)
	{
	case ETypeKind::Enum: Result.Kind = "Enum"; break;
	case ETypeKind::Struct: Result.Kind = "Struct"; break;
	case ETypeKind::Delegate: Result.Kind = "Delegate"; break;
	case ETypeKind::MulticastDelegate: Result.Kind = "MulticastDelegate"; break;
	default: throw FReadError(Type.Line, "objects of the class " + Type.Name + " are held by pointer");
	}
	// A delegate declared in a class is known by its full name, such as UFoo::FOnHit. Generated
	// text stands outside that class, so the short name would not compile there.
	if (Result.Type->Name.find("::") != std::string::npos)
	{
		Result.Text = Result.Type->Name;
	}
	return Result;
}

const FTypeInfo& FResolver::FindClass(const FTypeRef& Type) const
{
	const FTypeInfo* Found = Types.Find(Type.Name);
	if (!Found || (Found->Kind != ETypeKind::Class && Found->Kind != ETypeKind::Interface))
	{
		throw FReadError(Type.Line, "unknown class '" + Type.Name + "'; is it marked, and does the module link the one that declares it?");
	}
	return *Found;
}

// Accepts exactly one level of pointer to a described class or interface. A pointer to a template
// is refused here too, since Resolve tests pointers before arguments.
FResolvedType FResolver::ResolvePointer(const FTypeRef& Type) const
{
	if (Type.Pointers > 1 || !Type.Arguments.empty())
	{
		throw FReadError(Type.Line, "'" + Type.Text() + "' cannot be described: only pointers to objects can");
	}
	FResolvedType Result;
	Result.Text = Type.Text();
	Result.Type = &FindClass(Type);
	// UClass* describes a class, not an object. Nothing narrows which class it may hold, so the
	// type behind it becomes UObject; compare TSubclassOf<AFoo>, which keeps AFoo.
	Result.Kind = Type.Name == "UClass" ? "Class" : "Object";
	if (Type.Name == "UClass")
	{
		Result.Type = Types.Find("UObject");
	}
	return Result;
}

FResolvedType FResolver::ResolveReference(const FTypeRef& Type, const char* Kind) const
{
	// The argument is the class itself: TObjectPtr<UFoo> passes, TObjectPtr<UFoo*> does not.
	if (Type.Arguments.size() != 1 || Type.Arguments[0].Pointers > 0)
	{
		throw FReadError(Type.Line, Type.Name + " takes one class");
	}
	FResolvedType Result;
	Result.Text = Type.Text();
	Result.Kind = Kind;
	Result.Type = &FindClass(Type.Arguments[0]);
	return Result;
}

// Resolve comes here only with at least one argument, which is why Arguments[0] is read below
// without a test.
FResolvedType FResolver::ResolveTemplate(const FTypeRef& Type, const std::string& Scope) const
{
	static const std::map<std::string_view, const char*> References = { { "TObjectPtr", "Object" }, { "TWeakObjectPtr", "WeakObject" },
		{ "TAutoWeakObjectPtr", "WeakObject" }, { "TSoftObjectPtr", "SoftObject" }, { "TSubclassOf", "Class" }, { "TSoftClassPtr", "SoftClass" } };
	struct FContainer
	{
		const char* Kind;
		size_t Elements;
	};
	static const std::map<std::string_view, FContainer> Containers = { { "TArray", { "Array", 1 } }, { "TSet", { "Set", 1 } }, { "TMap", { "Map", 2 } },
		{ "TOptional", { "Optional", 1 } } };

	if (const auto Found = References.find(Type.Name); Found != References.end())
	{
		FResolvedType Result = ResolveReference(Type, Found->second);
		// TObjectPtr<UClass> is treated like UClass*: kind Class with UObject behind it.
		if (Result.Kind == "Object")
		{
			if (Type.Arguments[0].Name == "UClass")
			{
				Result.Kind = "Class";
				Result.Type = Types.Find("UObject");
			}
		}
		// Marks the wrappers TObjectPtr and TSubclassOf, whose kinds are the same as those of raw
		// pointers; without the flag the two forms could not be told apart. Weak and soft
		// references have kinds of their own and get no flag.
		if (Result.Kind == "Object" || Result.Kind == "Class")
		{
			Result.Flags.push_back("CPF_UObjectWrapper");
		}
		return Result;
	}

	FResolvedType Result;
	Result.Text = Type.Text();
	if (Type.Name == "TScriptInterface")
	{
		// C++ code names the native half, IFoo, while the table lists the described half, UFoo.
		// The first letter is swapped for the lookup and must have been an I, so
		// TScriptInterface<UFoo> is an error.
		const std::string& Native = Type.Arguments[0].Name;
		Result.Type = Native.empty() ? nullptr : Types.Find("U" + Native.substr(1));
		if (!Result.Type || Result.Type->Kind != ETypeKind::Interface || Native[0] != 'I')
		{
			throw FReadError(Type.Line, "unknown interface '" + Native + "'");
		}
		Result.Kind = "Interface";
		return Result;
	}
	if (Type.Name == "TEnumAsByte")
	{
		// The argument is resolved for its kind and type, then Text is put back to the whole
		// wrapper, as the member is declared with it.
		Result = Resolve(Type.Arguments[0], Scope);
		if (Result.Kind != "Enum")
		{
			throw FReadError(Type.Line, "TEnumAsByte takes an enumeration");
		}
		Result.Text = Type.Text();
		return Result;
	}

	const auto Found = Containers.find(Type.Name);
	if (Found == Containers.end())
	{
		throw FReadError(Type.Line, "'" + Type.Name + "' cannot be described");
	}
	// The count must match exactly, so a TArray with an allocator as its second argument is
	// refused.
	if (Type.Arguments.size() != Found->second.Elements)
	{
		throw FReadError(Type.Line, Type.Name + " takes " + (Found->second.Elements == 1 ? "one type" : "two types") + " here");
	}
	Result.Kind = Found->second.Kind;
	// Elements may be containers themselves. For a TMap, Inner[0] is the key and Inner[1] the
	// value.
	for (const FTypeRef& Argument : Type.Arguments)
	{
		Result.Inner.push_back(Resolve(Argument, Scope));
	}
	// A delegate of the class is named in full, wherever the text will stand.
	Result.Text = Type.Name + "<" + Result.Inner[0].Text + (Result.Inner.size() > 1 ? ", " + Result.Inner[1].Text : "") + ">";
	return Result;
}

/** What was said of a container's objects belongs to its elements. */
void FResolver::MoveInstancedFlags(FResolvedType& Container)
{
	static constexpr const char* Moved[] = { "CPF_InstancedReference", "CPF_PersistentInstance", "CPF_ExportObject" };
	// For an instanced TMap<FName, TObjectPtr<UItem>>, the key gets nothing and the value gets all
	// three flags. An element that is itself a container first receives the flags and then passes
	// them on by the same steps.
	for (FResolvedType& Element : Container.Inner)
	{
		if (!Element.Inner.empty())
		{
			Element.Flags.insert(Element.Flags.end(), std::begin(Moved), std::end(Moved));
			MoveInstancedFlags(Element);
		}
		else if (Element.Kind == "Object" || Element.Kind == "Interface")
		{
			for (const char* Flag : Moved)
			{
				AddFlag(Element.Flags, Flag);
			}
		}
	}
	// The container keeps CPF_ExportObject but gives up the other two flags, and says instead that
	// instanced references lie somewhere inside it.
	std::erase(Container.Flags, "CPF_InstancedReference");
	std::erase(Container.Flags, "CPF_PersistentInstance");
	AddFlag(Container.Flags, "CPF_ContainsInstancedReference");
}

// Joins the flags that follow from the type with those of the declaration, then applies the rules
// that need both. The bit field test runs on the plain kind, before it is replaced by BitBool.
FResolvedType FResolver::Resolve(const FPropertyDecl& Property, const std::string& Scope) const
{
	FResolvedType Result = Resolve(Property.Type, Scope);
	if (Property.IsBit)
	{
		if (Result.Kind != "Bool" && Result.Kind != "UInt8" && Result.Kind != "UInt16" && Result.Kind != "UInt32")
		{
			throw FReadError(Property.Line, "the bit field " + Property.Name + " must be a bool or an unsigned number");
		}
		Result.Kind = "BitBool";
	}
	for (const std::string& Flag : Property.Flags)
	{
		AddFlag(Result.Flags, Flag);
	}
	// A single instanced object keeps its flags; only containers hand them down.
	if (Result.HasFlag("CPF_InstancedReference") && !Result.Inner.empty())
	{
		MoveInstancedFlags(Result);
	}
	if (Property.Name.ends_with("_DEPRECATED"))
	{
		AddFlag(Result.Flags, "CPF_Deprecated");
	}
	const bool IsAssignable = Result.HasFlag("CPF_BlueprintAssignable") || Result.HasFlag("CPF_BlueprintCallable");
	if (IsAssignable && Result.Kind != "MulticastDelegate")
	{
		throw FReadError(Property.Line, "only multicast delegates can be BlueprintAssignable or BlueprintCallable: " + Property.Name + " is none");
	}
	return Result;
}

// Accepts null, so that the result of a lookup can be passed straight in.
static bool IsClass(const FTypeInfo* Type) { return Type && (Type->Kind == ETypeKind::Class || Type->Kind == ETypeKind::Interface); }

/** A class must have a described base; a structure may have any. */
static void LinkBase(FTypeDecl& Type, FTypeTable& Types)
{
	// Only the first base counts; further ones, such as native interfaces, are not looked at. A
	// structure whose base is not described is left without a link and without an error.
	const FTypeInfo* Base = Type.Bases.empty() ? nullptr : Types.Find(Type.Bases[0]);
	if (IsClass(&Type.Info) && !IsClass(Base))
	{
		throw FReadError(Type.Line,
			"the first base of " + Type.Info.Name + " must be a described class" + (Type.Bases.empty() ? std::string() : "; '" + Type.Bases[0] + "' is none"));
	}
	if (Base && (IsClass(Base) || Base->Kind == ETypeKind::Struct))
	{
		// The base goes into the declaration and into the table's entry, because HasFunction
		// climbs through the table.
		Type.Info.Base = Base->Name;
		Types.Find(Type.Info.Name)->Base = Base->Name;
	}
}

// Starts at the type itself and climbs until the table finds no further base, so a notify may be
// inherited.
static bool HasFunction(const FTypeInfo& Type, const std::string& Function, const FTypeTable& Types)
{
	for (const FTypeInfo* Class = &Type; Class; Class = Types.Find(Class->Base))
	{
		if (std::find(Class->Functions.begin(), Class->Functions.end(), Function) != Class->Functions.end())
		{
			return true;
		}
	}
	return false;
}

// The resolved type is thrown away; the call is made for the errors it raises.
static void CheckProperty(const FTypeDecl& Type, const FPropertyDecl& Property, const FTypeTable& Types)
{
	FResolver(Types).Resolve(Property, Type.Info.Name);
	if (!Property.RepNotify.empty() && !HasFunction(Type.Info, Property.RepNotify, Types))
	{
		throw FReadError(Property.Line, "the notify " + Property.RepNotify + " of " + Property.Name + " is no UFUNCTION of " + Type.Info.Name);
	}
}

static void CheckConstructor(const FTypeDecl& Type)
{
	if (Type.Info.Kind == ETypeKind::Class && Type.HasOtherConstructor && !Type.HasDefaultConstructor && !Type.HasInitializerConstructor && !Type.IsNoExport())
	{
		throw FReadError(Type.Line, Type.Info.Name + " needs a constructor that takes nothing or a const FObjectInitializer&");
	}
}

/** "Within" names a class with or without its prefix. */
static void LinkWithin(FTypeDecl& Type, const FTypeTable& Types)
{
	if (Type.Within.empty())
	{
		return;
	}
	// Tries the name as written, then with U, then with A: "Actor" is found at the third try as
	// AActor, and Within then holds that full name.
	for (const char* Prefix : { "", "U", "A" })
	{
		if (const FTypeInfo* Within = Types.Find(Prefix + Type.Within); IsClass(Within))
		{
			Type.Within = Within->Name;
			return;
		}
	}
	throw FReadError(Type.Line, "unknown class '" + Type.Within + "' in Within");
}

void LinkTypes(std::vector<FHeader>& Headers, FTypeTable& Types, const FErrorHandler& OnError)
{
	const auto ForAll = [&](auto Function)
	{
		for (FHeader& Header : Headers)
		{
			// Each step is guarded by itself. Only FReadError is caught; other exceptions end the
			// linking.
			const auto Try = [&](auto Step)
			{
				try
				{
					Step();
				}
				catch (const FReadError& Error)
				{
					OnError(Header, Error);
				}
			};
			for (FTypeDecl& Type : Header.Types)
			{
				Function(Type, Try);
			}
		}
	};
	// This pass must finish for all headers before the next begins, since a base may be declared
	// in a later header than the type that uses it.
	ForAll([&](FTypeDecl& Type, auto Try) { Try([&] { LinkBase(Type, Types); }); });
	ForAll(
		[&](FTypeDecl& Type, auto Try)
		{
			// A delegate in a class is named UFoo::FOnHit, and its parameters are looked up from
			// UFoo. A name without "::" is its own scope.
			const size_t Colon = Type.Info.Name.rfind("::");
			const std::string Scope = Colon == std::string::npos ? Type.Info.Name : Type.Info.Name.substr(0, Colon);
			Try([&] { CheckConstructor(Type); });
			Try([&] { LinkWithin(Type, Types); });
			for (const FPropertyDecl& Property : Type.Properties)
			{
				Try([&] { CheckProperty(Type, Property, Types); });
			}
			for (const FFunctionDecl& Function : Type.Functions)
			{
				for (const FPropertyDecl& Parameter : Function.Parameters)
				{
					Try([&] { FResolver(Types).Resolve(Parameter, Scope); });
				}
				if (!Function.Return.IsVoid())
				{
					Try([&] { FResolver(Types).Resolve(Function.Return, Scope); });
				}
			}
		});
}
