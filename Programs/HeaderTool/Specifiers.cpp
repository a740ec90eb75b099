/*
 * Turns the specifiers and metadata of UPROPERTY, UFUNCTION and the type macros into flags,
 * metadata entries and a few fields of the declaration. Each ApplySpecifiers overload walks the
 * list in order, sends specifiers through Apply with the flag table of its target, and picks up
 * those whose value or presence matters beyond a flag. Rules that depend on the whole list, such
 * as read-only getters or the reliability of remote calls, wait until the loop is done. Flags are
 * added to those already in the declaration. The first violation throws FReadError and leaves what
 * was applied before it in place.
 */
#include "Specifiers.h"

#include <algorithm>
#include <map>

namespace
{
	/** Specifiers are compared without regard to case, as the engine does. */
	struct FIgnoreCase
	{
		// Orders "editanywhere" and "EditAnywhere" as equal, so either finds the same table entry.
		// The cast to unsigned char is needed because tolower is undefined for negative values,
		// which a plain char can hold.
		bool operator()(std::string_view A, std::string_view B) const
		{
			return std::lexicographical_compare(A.begin(), A.end(), B.begin(), B.end(),
				[](char Left, char Right) { return tolower(static_cast<unsigned char>(Left)) < tolower(static_cast<unsigned char>(Right)); });
		}
	};

	using FFlagTable = std::map<std::string_view, std::vector<const char*>, FIgnoreCase>;
	using FNameTable = std::map<std::string_view, const char*, FIgnoreCase>;

	// One specifier can stand for several flags, and several can share one: Config with
	// GlobalConfig gives CPF_Config once, since Add drops repeats. Values are not kept here;
	// ApplySpecifiers stores those of ReplicatedUsing, BlueprintGetter and BlueprintSetter.
	const FFlagTable PropertyFlags = {
		{ "EditAnywhere", { "CPF_Edit" } },
		{ "EditInstanceOnly", { "CPF_Edit", "CPF_DisableEditOnTemplate" } },
		{ "EditDefaultsOnly", { "CPF_Edit", "CPF_DisableEditOnInstance" } },
		{ "VisibleAnywhere", { "CPF_Edit", "CPF_EditConst" } },
		{ "VisibleInstanceOnly", { "CPF_Edit", "CPF_EditConst", "CPF_DisableEditOnTemplate" } },
		{ "VisibleDefaultsOnly", { "CPF_Edit", "CPF_EditConst", "CPF_DisableEditOnInstance" } },
		{ "EditFixedSize", { "CPF_EditFixedSize" } },
		{ "BlueprintReadWrite", { "CPF_BlueprintVisible" } },
		{ "BlueprintReadOnly", { "CPF_BlueprintVisible", "CPF_BlueprintReadOnly" } },
		{ "BlueprintAssignable", { "CPF_BlueprintAssignable" } },
		{ "BlueprintCallable", { "CPF_BlueprintCallable" } },
		{ "BlueprintAuthorityOnly", { "CPF_BlueprintAuthorityOnly" } },
		{ "Config", { "CPF_Config" } },
		{ "GlobalConfig", { "CPF_Config", "CPF_GlobalConfig" } },
		{ "Transient", { "CPF_Transient" } },
		{ "DuplicateTransient", { "CPF_DuplicateTransient" } },
		{ "TextExportTransient", { "CPF_TextExportTransient" } },
		{ "NonPIEDuplicateTransient", { "CPF_NonPIEDuplicateTransient" } },
		{ "NonTransactional", { "CPF_NonTransactional" } },
		{ "Export", { "CPF_ExportObject" } },
		{ "Instanced", { "CPF_PersistentInstance", "CPF_ExportObject", "CPF_InstancedReference" } },
		{ "NoClear", { "CPF_NoClear" } },
		{ "Replicated", { "CPF_Net" } },
		{ "ReplicatedUsing", { "CPF_Net", "CPF_RepNotify" } },
		{ "NotReplicated", { "CPF_RepSkip" } },
		{ "Interp", { "CPF_Edit", "CPF_BlueprintVisible", "CPF_Interp" } },
		{ "SaveGame", { "CPF_SaveGame" } },
		{ "SkipSerialization", { "CPF_SkipSerialization" } },
		{ "CustomSerialization", { "CPF_CustomSerialization" } },
		{ "AssetRegistrySearchable", { "CPF_AssetRegistrySearchable" } },
		{ "SimpleDisplay", { "CPF_SimpleDisplay" } },
		{ "AdvancedDisplay", { "CPF_AdvancedDisplay" } },
		{ "BlueprintGetter", { "CPF_BlueprintVisible" } },
		{ "BlueprintSetter", { "CPF_BlueprintVisible" } },
	};

	// An empty list means that the word is accepted but sets no flag. Unreliable and CustomThunk
	// are such words, and ApplySpecifiers for functions notes them by name. The three remote
	// targets include FUNC_Event, which matters when FUNC_Native is decided.
	const FFlagTable FunctionFlags = {
		{ "BlueprintCallable", { "FUNC_BlueprintCallable" } },
		{ "BlueprintPure", { "FUNC_BlueprintCallable", "FUNC_BlueprintPure" } },
		{ "BlueprintNativeEvent", { "FUNC_Native", "FUNC_Event", "FUNC_BlueprintEvent" } },
		{ "BlueprintImplementableEvent", { "FUNC_Event", "FUNC_BlueprintEvent" } },
		{ "BlueprintAuthorityOnly", { "FUNC_BlueprintAuthorityOnly" } },
		{ "BlueprintCosmetic", { "FUNC_BlueprintCosmetic" } },
		{ "BlueprintGetter", { "FUNC_BlueprintCallable", "FUNC_BlueprintPure" } },
		{ "BlueprintSetter", { "FUNC_BlueprintCallable" } },
		{ "Exec", { "FUNC_Exec" } },
		{ "CheatBoard", { "FUNC_CheatBoard" } },
		{ "Server", { "FUNC_Net", "FUNC_NetServer", "FUNC_Event" } },
		{ "Client", { "FUNC_Net", "FUNC_NetClient", "FUNC_Event" } },
		{ "NetMulticast", { "FUNC_Net", "FUNC_NetMulticast", "FUNC_Event" } },
		{ "Reliable", { "FUNC_NetReliable" } },
		{ "Unreliable", {} },
		{ "WithValidation", { "FUNC_NetValidate" } },
		{ "SealedEvent", { "FUNC_Final" } },
		{ "CustomThunk", {} },
	};

	// Words with an empty list must stay here even though they set nothing: without an entry,
	// Apply would reject them as unknown. The class that Within names is stored by ApplySpecifiers
	// for types.
	const FFlagTable ClassFlags = {
		{ "Abstract", { "CLASS_Abstract" } },
		{ "Config", { "CLASS_Config" } },
		{ "DefaultConfig", { "CLASS_DefaultConfig" } },
		{ "GlobalUserConfig", { "CLASS_GlobalUserConfig" } },
		{ "ProjectUserConfig", { "CLASS_ProjectUserConfig" } },
		{ "PerObjectConfig", { "CLASS_PerObjectConfig" } },
		{ "PerPlatformConfig", { "CLASS_PerPlatformConfig" } },
		{ "ConfigDoNotCheckDefaults", { "CLASS_ConfigDoNotCheckDefaults" } },
		{ "Transient", { "CLASS_Transient" } },
		{ "Optional", { "CLASS_Optional" } },
		{ "Const", { "CLASS_Const" } },
		{ "EditInlineNew", { "CLASS_EditInlineNew" } },
		{ "DefaultToInstanced", { "CLASS_DefaultToInstanced" } },
		{ "NotPlaceable", { "CLASS_NotPlaceable" } },
		{ "HideDropdown", { "CLASS_HideDropDown" } },
		{ "Hidden", { "CLASS_Hidden" } },
		{ "Deprecated", { "CLASS_Deprecated", "CLASS_NotPlaceable" } },
		{ "MinimalAPI", { "CLASS_MinimalAPI" } },
		{ "Intrinsic", { "CLASS_Intrinsic" } },
		{ "NoExport", { "CLASS_NoExport" } },
		{ "CollapseCategories", { "CLASS_CollapseCategories" } },
		{ "Placeable", {} },
		{ "NotEditInlineNew", {} },
		{ "DontCollapseCategories", {} },
		{ "Within", {} },
		{ "CustomConstructor", {} },
		{ "Experimental", {} },
		{ "EarlyAccessPreview", {} },
		{ "ConversionRoot", {} },
		{ "ComponentWrapperClass", {} },
	};

	// Immutable brings STRUCT_Atomic with it, so giving both words has the same effect as
	// Immutable alone.
	const FFlagTable StructFlags = {
		{ "Atomic", { "STRUCT_Atomic" } },
		{ "Immutable", { "STRUCT_Immutable", "STRUCT_Atomic" } },
		{ "NoExport", { "STRUCT_NoExport" } },
		{ "HasDefaults", {} },
		{ "HasNoOpConstructor", {} },
		{ "IsAlwaysAccessible", {} },
		{ "IsCoreType", {} },
	};

	/** Specifiers that only give metadata: the word is the key; without a value it is "true" under the name given here. */
	const FNameTable MetaSpecifiers = {
		{ "Category", "Category" },
		{ "DisplayName", "DisplayName" },
		{ "BlueprintInternalUseOnly", "BlueprintInternalUseOnly" },
		{ "CallInEditor", "CallInEditor" },
		{ "BlueprintType", "BlueprintType" },
		{ "NotBlueprintType", "NotBlueprintType" },
		{ "Blueprintable", "IsBlueprintBase" },
		{ "NotBlueprintable", "NotBlueprintable" },
		{ "ClassGroup", "ClassGroupNames" },
		{ "HideCategories", "HideCategories" },
		{ "ShowCategories", "ShowCategories" },
		{ "AutoExpandCategories", "AutoExpandCategories" },
		{ "AutoCollapseCategories", "AutoCollapseCategories" },
		{ "DontAutoCollapseCategories", "DontAutoCollapseCategories" },
		{ "PrioritizeCategories", "PrioritizeCategories" },
		{ "HideFunctions", "HideFunctions" },
		{ "ShowFunctions", "ShowFunctions" },
		{ "AdvancedClassDisplay", "AdvancedClassDisplay" },
	};

	void Add(std::vector<std::string>& Flags, std::string_view Flag)
	{
		if (std::find(Flags.begin(), Flags.end(), Flag) == Flags.end())
		{
			Flags.emplace_back(Flag);
		}
	}

	// Two names are equal when neither sorts before the other, which keeps this test in step with
	// the lookup in the tables.
	bool Is(const FSpecifier& Specifier, std::string_view Name) { return !FIgnoreCase()(Specifier.Name, Name) && !FIgnoreCase()(Name, Specifier.Name); }

	/** Looks a specifier up among the flags, then among those that only give metadata. */
	void Apply(const FSpecifier& Specifier, const FFlagTable& Table, const char* Where, std::vector<std::string>& Flags, FMetaList& Meta)
	{
		// The flag table has precedence: a word found there returns at once and gives no metadata,
		// even if it has a value. The caller must store such a value itself.
		if (const auto Found = Table.find(Specifier.Name); Found != Table.end())
		{
			for (const char* Flag : Found->second)
			{
				Add(Flags, Flag);
			}
			return;
		}
		const auto Found = MetaSpecifiers.find(Specifier.Name);
		if (Found == MetaSpecifiers.end())
		{
			throw FReadError(Specifier.Line, "unknown specifier '" + Specifier.Name + "' in " + Where);
		}
		// The key is the table's spelling, not the one in the header: a bare "blueprintable"
		// becomes IsBlueprintBase with "true". When a value was given, it is taken as it is, even
		// if it is empty.
		Meta.emplace_back(Found->second, Specifier.HasValue ? Specifier.Value() : "true");
	}

	// Catches both a missing value and one whose parts join to nothing.
	void RequireValue(const FSpecifier& Specifier)
	{
		if (!Specifier.HasValue || Specifier.Value().empty())
		{
			throw FReadError(Specifier.Line, "'" + Specifier.Name + "' needs a value");
		}
	}
}

std::string FSpecifier::Value() const
{
	std::string Result;
	// Joins the parts with single spaces: "Input" and "Physics" become "Input Physics". No space
	// is put before the first part that has text.
	for (const std::string& Value : Values)
	{
		Result += (Result.empty() ? "" : " ") + Value;
	}
	return Result;
}

// IsInStruct separates members of structures from members of classes, which follow opposite rules
// for replication.
void ApplySpecifiers(const FSpecifiers& Specifiers, FPropertyDecl& Property, bool IsInStruct)
{
	bool HasSetter = false;
	for (const FSpecifier& Specifier : Specifiers.List)
	{
		// Runs before the special cases, so an unknown word is reported before any of them is
		// considered.
		Apply(Specifier, PropertyFlags, "UPROPERTY", Property.Flags, Property.Meta);
		if (Is(Specifier, "ReplicatedUsing"))
		{
			RequireValue(Specifier);
			// Only the name is kept here. Whether such a function exists is checked in LinkTypes,
			// once the bases are linked and inherited functions can be found.
			Property.RepNotify = Specifier.Value();
		}
		else if (Is(Specifier, "BlueprintGetter") || Is(Specifier, "BlueprintSetter"))
		{
			RequireValue(Specifier);
			HasSetter |= Is(Specifier, "BlueprintSetter");
			// The table has already made the member visible to Blueprints; the name of the
			// accessor goes into the metadata under a fixed spelling, whatever case the header
			// used.
			Property.Meta.emplace_back(Is(Specifier, "BlueprintSetter") ? "BlueprintSetter" : "BlueprintGetter", Specifier.Value());
		}
		else if (Is(Specifier, "Instanced"))
		{
			Property.Meta.emplace_back("EditInline", "true");
		}
		if (IsInStruct && (Is(Specifier, "Replicated") || Is(Specifier, "ReplicatedUsing")))
		{
			throw FReadError(Specifier.Line, "members of structures are replicated with their owner: '" + Specifier.Name + "' belongs to classes");
		}
		if (!IsInStruct && Is(Specifier, "NotReplicated"))
		{
			throw FReadError(Specifier.Line, "'NotReplicated' belongs to members of structures; a member of a class is not replicated unless it says so");
		}
	}
	// Must wait for the end of the list, because the setter may come after the getter. With a
	// getter alone the member becomes read-only; with both, or with a setter alone, it does not.
	if (!HasSetter && std::any_of(Specifiers.List.begin(), Specifiers.List.end(), [](const FSpecifier& S) { return Is(S, "BlueprintGetter"); }))
	{
		Add(Property.Flags, "CPF_BlueprintReadOnly");
	}
	// Metadata written out in the macro follows the entries that came from specifiers. Equal keys
	// are not merged.
	Property.Meta.insert(Property.Meta.end(), Specifiers.Meta.begin(), Specifiers.Meta.end());
	for (const auto& [Key, Value] : Specifiers.Meta)
	{
		// This key also needs a flag. Anything but exactly "false" sets it, an empty value
		// included.
		if (Key == "ExposeOnSpawn" && Value != "false")
		{
			Add(Property.Flags, "CPF_ExposeOnSpawn");
		}
	}
}

void ApplySpecifiers(const FSpecifiers& Specifiers, FFunctionDecl& Function)
{
	bool IsReliabilityGiven = false;
	for (const FSpecifier& Specifier : Specifiers.List)
	{
		// BlueprintPure=false asks for a function that is callable but not pure. Apply looks only
		// at the word and would add FUNC_BlueprintPure, so this case is handled apart and skips
		// it.
		if (Is(Specifier, "BlueprintPure") && Specifier.Value() == "false")
		{
			Add(Function.Flags, "FUNC_BlueprintCallable");
			continue;
		}
		Apply(Specifier, FunctionFlags, "UFUNCTION", Function.Flags, Function.Meta);
		// Unreliable leaves no flag behind, so the flags cannot tell it from a missing choice.
		// This variable records that one of the two words was given.
		IsReliabilityGiven |= Is(Specifier, "Reliable") || Is(Specifier, "Unreliable");
		Function.HasCustomThunk |= Is(Specifier, "CustomThunk");
	}
	Function.Meta.insert(Function.Meta.end(), Specifiers.Meta.begin(), Specifiers.Meta.end());

	// Counts the targets, from 0 to 3. Server and Client together give 2 and are refused; Server
	// alone gives 1 and must state its reliability; 0 means a local function.
	const int Targets = Function.HasFlag("FUNC_NetServer") + Function.HasFlag("FUNC_NetClient") + Function.HasFlag("FUNC_NetMulticast");
	if (Targets > 1)
	{
		throw FReadError(Function.Line, "only one of 'Server', 'Client' and 'NetMulticast' can be given");
	}
	if (Targets == 1 && !IsReliabilityGiven)
	{
		throw FReadError(Function.Line, "a remote call must say 'Reliable' or 'Unreliable'");
	}
	// WithValidation is recognised by its flag, the other two by the variable from the loop.
	if (Targets == 0 && (IsReliabilityGiven || Function.HasFlag("FUNC_NetValidate")))
	{
		throw FReadError(Function.Line, "'Reliable', 'Unreliable' and 'WithValidation' belong to remote calls");
	}
	// Only a BlueprintImplementableEvent that is not a remote call goes without native code.
	// BlueprintNativeEvent already has FUNC_Native from its table. A Server function is an event
	// as well, but with Targets at 1 it still gets the flag, as does a plain BlueprintCallable
	// function.
	const bool IsImplementable = Function.IsEvent() && !Function.HasFlag("FUNC_Native") && Targets == 0;
	if (!IsImplementable)
	{
		Add(Function.Flags, "FUNC_Native");
	}
}

// Needs Info.Kind to be set, since it selects both the table and the macro name used in error
// messages.
void ApplySpecifiers(const FSpecifiers& Specifiers, FTypeDecl& Type)
{
	const bool IsClass = Type.Info.Kind == ETypeKind::Class || Type.Info.Kind == ETypeKind::Interface;
	// Enumerations know a single flag word; anything else must be a metadata specifier, such as
	// BlueprintType.
	static const FFlagTable EnumFlags = { { "Flags", { "Flags" } } };
	const char* Where = Type.Info.Kind == ETypeKind::Class ? "UCLASS"
		: Type.Info.Kind == ETypeKind::Interface           ? "UINTERFACE"
		: Type.Info.Kind == ETypeKind::Struct              ? "USTRUCT"
														   : "UENUM";
	for (const FSpecifier& Specifier : Specifiers.List)
	{
		// Classes and interfaces share one table. A word from the wrong table is an error: Config
		// on a structure throws here, before its value is looked at.
		Apply(Specifier, IsClass ? ClassFlags : Type.Info.Kind == ETypeKind::Struct ? StructFlags : EnumFlags, Where, Type.Flags, Type.Meta);
		if (IsClass && Is(Specifier, "Config"))
		{
			RequireValue(Specifier);
			Type.ConfigName = Specifier.Value();
		}
		else if (IsClass && Is(Specifier, "Within"))
		{
			RequireValue(Specifier);
			// The name is stored as written, with or without its prefix; LinkWithin later replaces
			// it with the full one.
			Type.Within = Specifier.Value();
		}
	}
	Type.Meta.insert(Type.Meta.end(), Specifiers.Meta.begin(), Specifiers.Meta.end());
}
