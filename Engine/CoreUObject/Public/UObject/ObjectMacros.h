#pragma once

#include "CoreTypes.h"
#include "Misc/EnumClassFlags.h"

class FObjectInitializer;
class UClass;
class UEnum;
class UField;
class UObject;
class UScriptStruct;

// The reflection markup. It expands to nothing for the compiler; the header tool reads it.
#define UPROPERTY(...)
#define UFUNCTION(...)
#define UCLASS(...)
#define USTRUCT(...)
#define UENUM(...)
#define UINTERFACE(...)
#define UDELEGATE(...)
#define UPARAM(...)
#define UMETA(...)

// Inserts the generated members of a reflected type, which X.generated.h defines under the file and line of the macro.
#define BODY_MACRO_COMBINE_INNER(A, B, C, D) A##B##C##D
#define BODY_MACRO_COMBINE(A, B, C, D) BODY_MACRO_COMBINE_INNER(A, B, C, D)
#define GENERATED_BODY(...) BODY_MACRO_COMBINE(CURRENT_FILE_ID, _, __LINE__, _GENERATED_BODY)
#define GENERATED_BODY_LEGACY(...) BODY_MACRO_COMBINE(CURRENT_FILE_ID, _, __LINE__, _GENERATED_BODY)
#define GENERATED_USTRUCT_BODY(...) GENERATED_BODY()
#define GENERATED_UCLASS_BODY(...) GENERATED_BODY_LEGACY()
#define GENERATED_UINTERFACE_BODY(...) GENERATED_BODY_LEGACY()
#define GENERATED_IINTERFACE_BODY(...) GENERATED_BODY_LEGACY()

// Names the last include of X.cpp, which holds the reflection tables for the types of X.h.
#define UE_INLINE_GENERATED_CPP_BY_NAME(Name) UE_STRINGIZE(Name.gen.cpp)

/** Flags that describe an object and its state. */
enum EObjectFlags : uint32
{
	RF_NoFlags = 0x00000000,
	RF_Public = 0x00000001, // visible outside its package
	RF_Standalone = 0x00000002, // kept even if nobody refers to it
	RF_MarkAsNative = 0x00000004,
	RF_Transactional = 0x00000008,
	RF_ClassDefaultObject = 0x00000010,
	RF_ArchetypeObject = 0x00000020, // a template for other objects
	RF_Transient = 0x00000040, // never saved
	RF_MarkAsRootSet = 0x00000080,
	RF_TagGarbageTemp = 0x00000100,
	RF_NeedInitialization = 0x00000200, // Its constructor has not finished.
	RF_NeedLoad = 0x00000400,
	RF_KeepForCooker = 0x00000800,
	RF_NeedPostLoad = 0x00001000,
	RF_NeedPostLoadSubobjects = 0x00002000,
	RF_NewerVersionExists = 0x00004000,
	RF_BeginDestroyed = 0x00008000,
	RF_FinishDestroyed = 0x00010000,
	RF_BeingRegenerated = 0x00020000,
	RF_DefaultSubObject = 0x00040000, // made by its owner's constructor, or copied from such an object
	RF_WasLoaded = 0x00080000, // Loaded with its level or package.
	RF_TextExportTransient = 0x00100000,
	RF_LoadCompleted = 0x00200000,
	RF_InheritableComponentTemplate = 0x00400000,
	RF_DuplicateTransient = 0x00800000,
	RF_StrongRefOnFrame = 0x01000000,
	RF_NonPIEDuplicateTransient = 0x02000000,
	RF_WillBeLoaded = 0x08000000,
	RF_HasExternalPackage = 0x10000000,
	RF_Unreachable = 0x20000000, // Found unreachable by the running garbage collection.
	RF_MirroredGarbage = 0x40000000, // Marked as garbage; the next collection destroys it.

	RF_AllFlags = 0xffffffff,
	RF_Load = RF_Public | RF_Standalone | RF_Transactional | RF_ClassDefaultObject | RF_ArchetypeObject | RF_DefaultSubObject | RF_TextExportTransient
		| RF_InheritableComponentTemplate | RF_DuplicateTransient | RF_NonPIEDuplicateTransient,
	RF_PropagateToSubObjects = RF_Public | RF_ArchetypeObject | RF_Transactional | RF_Transient,
};
ENUM_CLASS_FLAGS(EObjectFlags)

/** Flags that the garbage collector and the loader set. Game code only reads them. */
enum class EInternalObjectFlags : int32
{
	None = 0,
	ReachableInCluster = 1 << 23,
	ClusterRoot = 1 << 24,
	Native = 1 << 25,
	Async = 1 << 26,
	AsyncLoading = 1 << 27,
	Unreachable = 1 << 28,
	Garbage = 1 << 29,
	PendingKill = Garbage,
	RootSet = 1 << 30,

	GarbageCollectionKeepFlags = Native | Async | AsyncLoading,
};
ENUM_CLASS_FLAGS(EInternalObjectFlags)

enum EClassFlags : uint32
{
	CLASS_None = 0x00000000,
	CLASS_Abstract = 0x00000001,
	CLASS_DefaultConfig = 0x00000002, // saved configuration belongs into Default*.ini
	CLASS_Config = 0x00000004,
	CLASS_Transient = 0x00000008,
	CLASS_Optional = 0x00000010,
	CLASS_MatchedSerializers = 0x00000020,
	CLASS_ProjectUserConfig = 0x00000040,
	CLASS_Native = 0x00000080,
	CLASS_NoExport = 0x00000100,
	CLASS_NotPlaceable = 0x00000200,
	CLASS_PerObjectConfig = 0x00000400,
	CLASS_ReplicationDataIsSetUp = 0x00000800,
	CLASS_EditInlineNew = 0x00001000,
	CLASS_CollapseCategories = 0x00002000,
	CLASS_Interface = 0x00004000,
	CLASS_PerPlatformConfig = 0x00008000,
	CLASS_Const = 0x00010000,
	CLASS_NeedsDeferredDependencyLoading = 0x00020000,
	CLASS_CompiledFromBlueprint = 0x00040000, // Defined by content.
	CLASS_MinimalAPI = 0x00080000,
	CLASS_RequiredAPI = 0x00100000,
	CLASS_DefaultToInstanced = 0x00200000, // Every reference to such an object is an instanced reference.
	CLASS_TokenStreamAssembled = 0x00400000,
	CLASS_HasInstancedReference = 0x00800000,
	CLASS_Hidden = 0x01000000,
	CLASS_Deprecated = 0x02000000,
	CLASS_HideDropDown = 0x04000000,
	CLASS_GlobalUserConfig = 0x08000000,
	CLASS_Intrinsic = 0x10000000,
	CLASS_Constructed = 0x20000000,
	CLASS_ConfigDoNotCheckDefaults = 0x40000000,
	CLASS_NewerVersionExists = 0x80000000,

	CLASS_Inherit = CLASS_Transient | CLASS_Optional | CLASS_DefaultConfig | CLASS_Config | CLASS_PerObjectConfig | CLASS_ConfigDoNotCheckDefaults
		| CLASS_NotPlaceable | CLASS_Const | CLASS_HasInstancedReference | CLASS_Deprecated | CLASS_DefaultToInstanced | CLASS_GlobalUserConfig
		| CLASS_ProjectUserConfig | CLASS_PerPlatformConfig | CLASS_NeedsDeferredDependencyLoading,
};
ENUM_CLASS_FLAGS(EClassFlags)

enum EPropertyFlags : uint64
{
	CPF_None = 0,
	CPF_Edit = 0x0000000000000001,
	CPF_ConstParm = 0x0000000000000002,
	CPF_BlueprintVisible = 0x0000000000000004,
	CPF_ExportObject = 0x0000000000000008,
	CPF_BlueprintReadOnly = 0x0000000000000010,
	CPF_Net = 0x0000000000000020, // replicated
	CPF_EditFixedSize = 0x0000000000000040,
	CPF_Parm = 0x0000000000000080,
	CPF_OutParm = 0x0000000000000100,
	CPF_ZeroConstructor = 0x0000000000000200,
	CPF_ReturnParm = 0x0000000000000400,
	CPF_DisableEditOnTemplate = 0x0000000000000800,
	CPF_NonNullable = 0x0000000000001000,
	CPF_Transient = 0x0000000000002000,
	CPF_Config = 0x0000000000004000,
	CPF_CustomSerialization = 0x0000000000008000, // Written by its owner in a form of its own, as by a hologram.
	CPF_DisableEditOnInstance = 0x0000000000010000,
	CPF_EditConst = 0x0000000000020000,
	CPF_GlobalConfig = 0x0000000000040000, // read from the section of the class that declares it
	CPF_InstancedReference = 0x0000000000080000, // a component or subobject that its owner owns
	CPF_DuplicateTransient = 0x0000000000200000,
	CPF_SaveGame = 0x0000000001000000,
	CPF_NoClear = 0x0000000002000000,
	CPF_ReferenceParm = 0x0000000008000000,
	CPF_BlueprintAssignable = 0x0000000010000000,
	CPF_Deprecated = 0x0000000020000000,
	CPF_IsPlainOldData = 0x0000000040000000,
	CPF_RepSkip = 0x0000000080000000, // not replicated, and left out of remote calls
	CPF_RepNotify = 0x0000000100000000,
	CPF_Interp = 0x0000000200000000,
	CPF_NonTransactional = 0x0000000400000000,
	CPF_EditorOnly = 0x0000000800000000,
	CPF_NoDestructor = 0x0000001000000000,
	CPF_AutoWeak = 0x0000004000000000,
	CPF_ContainsInstancedReference = 0x0000008000000000,
	CPF_AssetRegistrySearchable = 0x0000010000000000,
	CPF_SimpleDisplay = 0x0000020000000000,
	CPF_AdvancedDisplay = 0x0000040000000000,
	CPF_Protected = 0x0000080000000000,
	CPF_BlueprintCallable = 0x0000100000000000,
	CPF_BlueprintAuthorityOnly = 0x0000200000000000,
	CPF_TextExportTransient = 0x0000400000000000,
	CPF_NonPIEDuplicateTransient = 0x0000800000000000,
	CPF_ExposeOnSpawn = 0x0001000000000000,
	CPF_PersistentInstance = 0x0002000000000000, // an instanced reference that keeps its object's identity
	CPF_UObjectWrapper = 0x0004000000000000, // TSubclassOf, TObjectPtr and the like
	CPF_HasGetValueTypeHash = 0x0008000000000000,
	CPF_NativeAccessSpecifierPublic = 0x0010000000000000,
	CPF_NativeAccessSpecifierProtected = 0x0020000000000000,
	CPF_NativeAccessSpecifierPrivate = 0x0040000000000000,
	CPF_SkipSerialization = 0x0080000000000000,

	CPF_NativeAccessSpecifiers = CPF_NativeAccessSpecifierPublic | CPF_NativeAccessSpecifierProtected | CPF_NativeAccessSpecifierPrivate,
	CPF_ParmFlags = CPF_Parm | CPF_OutParm | CPF_ReturnParm | CPF_ReferenceParm | CPF_ConstParm,
	CPF_ComputedFlags = CPF_IsPlainOldData | CPF_NoDestructor | CPF_ZeroConstructor | CPF_HasGetValueTypeHash,
	CPF_AllFlags = 0xffffffffffffffff,
};
ENUM_CLASS_FLAGS(EPropertyFlags)

enum EFunctionFlags : uint32
{
	FUNC_None = 0x00000000,
	FUNC_Final = 0x00000001,
	FUNC_RequiredAPI = 0x00000002,
	FUNC_BlueprintAuthorityOnly = 0x00000004,
	FUNC_BlueprintCosmetic = 0x00000008,
	FUNC_Net = 0x00000040, // A remote call.
	FUNC_NetReliable = 0x00000080,
	FUNC_NetRequest = 0x00000100,
	FUNC_Exec = 0x00000200, // may be called from the console
	FUNC_Native = 0x00000400,
	FUNC_Event = 0x00000800,
	FUNC_NetResponse = 0x00001000,
	FUNC_Static = 0x00002000,
	FUNC_NetMulticast = 0x00004000,
	FUNC_UbergraphFunction = 0x00008000,
	FUNC_MulticastDelegate = 0x00010000,
	FUNC_Public = 0x00020000,
	FUNC_Private = 0x00040000,
	FUNC_Protected = 0x00080000,
	FUNC_Delegate = 0x00100000,
	FUNC_NetServer = 0x00200000,
	FUNC_HasOutParms = 0x00400000,
	FUNC_HasDefaults = 0x00800000,
	FUNC_NetClient = 0x01000000,
	FUNC_DLLImport = 0x02000000,
	FUNC_BlueprintCallable = 0x04000000,
	FUNC_BlueprintEvent = 0x08000000, // Content may implement it.
	FUNC_BlueprintPure = 0x10000000,
	FUNC_EditorOnly = 0x20000000,
	FUNC_Const = 0x40000000,
	FUNC_NetValidate = 0x80000000,

	FUNC_NetFuncFlags = FUNC_Net | FUNC_NetReliable | FUNC_NetServer | FUNC_NetClient | FUNC_NetMulticast,
	FUNC_AccessSpecifiers = FUNC_Public | FUNC_Private | FUNC_Protected,
	FUNC_AllFlags = 0xffffffff,
};
ENUM_CLASS_FLAGS(EFunctionFlags)

enum EStructFlags : uint32
{
	STRUCT_NoFlags = 0x00000000,
	STRUCT_Native = 0x00000001,
	STRUCT_IdenticalNative = 0x00000002,
	STRUCT_HasInstancedReference = 0x00000004,
	STRUCT_NoExport = 0x00000008,
	STRUCT_Atomic = 0x00000010, // Always serialized whole, never as a delta.
	STRUCT_Immutable = 0x00000020,
	STRUCT_AddStructReferencedObjects = 0x00000040,
	STRUCT_RequiredAPI = 0x00000200,
	STRUCT_NetSerializeNative = 0x00000400,
	STRUCT_SerializeNative = 0x00000800,
	STRUCT_CopyNative = 0x00001000,
	STRUCT_IsPlainOldData = 0x00002000,
	STRUCT_NoDestructor = 0x00004000,
	STRUCT_ZeroConstructor = 0x00008000,
	STRUCT_ExportTextItemNative = 0x00010000,
	STRUCT_ImportTextItemNative = 0x00020000,
	STRUCT_PostSerializeNative = 0x00040000,
	STRUCT_SerializeFromMismatchedTag = 0x00080000,
	STRUCT_NetDeltaSerializeNative = 0x00100000,
	STRUCT_PostScriptConstruct = 0x00200000,
	STRUCT_NetSharedSerialization = 0x00400000,
	STRUCT_Trashed = 0x00800000,
	STRUCT_NewerVersionExists = 0x01000000,
	STRUCT_CanEditChange = 0x02000000,
	STRUCT_Visitor = 0x04000000,

	STRUCT_Inherit = STRUCT_HasInstancedReference | STRUCT_Atomic,
	STRUCT_ComputedFlags = STRUCT_NetDeltaSerializeNative | STRUCT_NetSerializeNative | STRUCT_SerializeNative | STRUCT_PostSerializeNative | STRUCT_CopyNative
		| STRUCT_IsPlainOldData | STRUCT_NoDestructor | STRUCT_ZeroConstructor | STRUCT_IdenticalNative | STRUCT_AddStructReferencedObjects
		| STRUCT_ExportTextItemNative | STRUCT_ImportTextItemNative | STRUCT_SerializeFromMismatchedTag | STRUCT_PostScriptConstruct
		| STRUCT_NetSharedSerialization,
};
ENUM_CLASS_FLAGS(EStructFlags)

enum ELoadFlags : uint32
{
	LOAD_None = 0x00000000,
	LOAD_NoWarn = 0x00000002,
	LOAD_Quiet = 0x00002000, // Logs nothing when the object does not exist.
	LOAD_NoRedirects = 0x00100000,
};

/** Where a call of a network function runs. Both bits may be set. */
namespace FunctionCallspace
{
	enum Type : int32
	{
		Absorbed = 0x0, // The call does not run anywhere.
		Remote = 0x1,
		Local = 0x2,
	};
}

enum class EIncludeSuperFlag : uint8
{
	ExcludeSuper,
	IncludeSuper,
};

/** Returns the UEnum of a reflected enumeration. Generated code defines it for each. */
template<typename EnumType> UEnum* StaticEnum();

template<typename ClassType> UClass* StaticClass() { return ClassType::StaticClass(); }

template<typename StructType> UScriptStruct* StaticStruct() { return StructType::StaticStruct(); }

/** Gives the UScriptStruct of a struct, including those of Core, which have no StaticStruct (see UObject/NoExportTypes.h). */
template<typename StructType> struct TBaseStructure
{
	static UScriptStruct* Get() { return StructType::StaticStruct(); }
};

template<typename EnumType> struct TIsUEnumClass
{
	enum
	{
		Value = false
	};
};
