#pragma once

#include <cstdint>
#include <deque>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "Lexer.h"

/** A C++ type as a header writes it. */
struct FTypeRef
{
	std::string Name; // "int32", "TArray", "ENetRole::Type"
	std::string Keyword; // "class", "struct" or "enum" in front of the name
	std::vector<FTypeRef> Arguments;
	int Pointers = 0;
	bool IsConst = false; // of the value, or of what a pointer points to
	bool IsReference = false;
	bool IsRvalue = false;
	uint32_t Line = 0;

	/** As source text, without the reference and without the const of a plain value. */
	std::string Text() const;
	/** As source text, with everything. */
	std::string FullText() const;
	bool IsVoid() const { return Name == "void" && Pointers == 0; }
};

using FMetaList = std::vector<std::pair<std::string, std::string>>; // values as they stand between the quotes of a literal

enum class EAccess : uint8_t
{
	Public,
	Protected,
	Private
};

/** A marked member, or a parameter. */
struct FPropertyDecl
{
	std::string Name;
	FTypeRef Type;
	std::vector<std::string> Flags; // CPF_ names
	FMetaList Meta;
	std::string RepNotify;
	std::string Default; // of a parameter
	bool IsBit = false;
	bool IsArray = false;
	uint32_t Line = 0;

	bool HasFlag(std::string_view Flag) const;
	/** A reference that the callee may write to. */
	bool IsOut() const { return Type.IsReference && !(Type.IsConst && Type.Pointers == 0); }
};

struct FFunctionDecl
{
	std::string Name;
	FTypeRef Return;
	std::vector<FPropertyDecl> Parameters;
	std::vector<std::string> Flags; // FUNC_ names
	FMetaList Meta;
	bool IsConst = false;
	bool IsStatic = false;
	bool IsVirtual = false;
	bool HasCustomThunk = false; // The game's code has a function execX, which reads the arguments itself.
	uint32_t Line = 0;

	bool HasFlag(std::string_view Flag) const;
	bool IsRemote() const { return HasFlag("FUNC_Net"); }
	bool IsEvent() const { return HasFlag("FUNC_Event"); }
	/** The tool writes the body of the function itself; the game's code stands in X_Implementation. */
	bool HasImplementation() const { return IsRemote() || (IsEvent() && HasFlag("FUNC_Native")); }
};

struct FEnumeratorDecl
{
	std::string Name;
	FMetaList Meta;
};

enum class ETypeKind : uint8_t
{
	Class,
	Interface,
	Struct,
	Enum,
	Delegate,
	MulticastDelegate
};
enum class EEnumForm : uint8_t
{
	Regular,
	Namespaced,
	Scoped
};

/** What other headers and modules must know of a type. */
struct FTypeInfo
{
	ETypeKind Kind = ETypeKind::Class;
	std::string Name; // C++ name; "AFoo::FOnChanged" for a delegate declared in a class
	std::string Header; // as #include names it
	std::string Base; // the described class or structure that it derives from
	std::vector<std::string> Functions; // classes: names of the marked functions
	bool IsBuiltIn = false; // one of the types that describe types: made by hand

	/** Z_AFoo: the function that returns the type. */
	std::string Getter() const;
};

/** One marked type with everything that a header says about it. */
struct FTypeDecl
{
	FTypeInfo Info;
	std::vector<std::string> Flags; // CLASS_ or STRUCT_ names, without inherited ones
	FMetaList Meta;
	uint32_t Line = 0;
	uint32_t BodyLine = 0; // of GENERATED_BODY; 0 for a type described from outside
	bool IsLegacyBody = false;

	// Classes and structures
	std::vector<std::string> Bases;
	std::vector<FPropertyDecl> Properties;
	std::vector<FFunctionDecl> Functions; // of an interface: those of its I part
	std::vector<std::string> Members; // names followed by a bracket in the body: what the class declares itself
	std::string ConfigName;
	std::string Within;
	bool HasInitializerConstructor = false;
	bool HasDefaultConstructor = false;
	bool HasOtherConstructor = false;
	bool HasReferencedObjects = false; // declares static AddReferencedObjects

	EAccess Access = EAccess::Public; // of a delegate in the class that declares it

	// Interfaces: the I part
	std::string Native;
	uint32_t NativeBodyLine = 0;
	std::vector<std::string> NativeMembers;

	// Enumerations
	EEnumForm Form = EEnumForm::Regular;
	std::string Underlying; // as written, or empty
	std::string CppType;
	std::vector<FEnumeratorDecl> Enumerators;

	bool HasFlag(std::string_view Flag) const;
	bool Declares(std::string_view Member) const;
	/** Described from outside: the type itself knows nothing of it. */
	bool IsNoExport() const { return BodyLine == 0; }
};

/** A header of the module that is being described. */
struct FHeader
{
	std::string Path; // as the compiler would report it
	std::string Include; // as #include names it
	std::string Name; // without folder and extension
	std::string Package; // "/Script/Engine"
	std::string Text;
	std::deque<FTypeDecl> Types; // grows while the I part of an interface in it is read
};

/** Every type that a header of the module may use. */
class FTypeTable
{
public:
	FTypeTable();

	/** False when the name is taken. */
	bool Add(const FTypeInfo& Info);
	const FTypeInfo* Find(std::string_view Name) const;
	FTypeInfo* Find(std::string_view Name);
	/** Looks a delegate up in the class that mentions it, then in that class's bases, then everywhere. */
	const FTypeInfo* FindFrom(std::string_view Scope, std::string_view Name) const;
	bool IsA(const FTypeInfo& Type, std::string_view Base) const;

	/** The file that a module leaves for those above it. */
	static std::string Write(const std::vector<const FTypeInfo*>& Types);
	void Read(const std::string& Text, const std::string& Path);
	/** Whether a module below has a header of this name (without folder and extension) with markup. */
	bool HasGeneratedHeader(const std::string& Name) const { return HeadersBelow.contains(Name); }

private:
	struct FHash : std::hash<std::string_view>
	{
		using is_transparent = void;
	};
	std::unordered_map<std::string, FTypeInfo, FHash, std::equal_to<>> Types;
	std::set<std::string> HeadersBelow;
};
