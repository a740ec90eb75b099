#pragma once

#include "Containers/Array.h"
#include "Containers/Map.h"
#include "Containers/UnrealString.h"
#include "Templates/Function.h"
#include "Templates/SubclassOf.h"
#include "UObject/ObjectMacros.h"
#include "UObject/UObjectBaseUtility.h"
#include "UObject/ObjectPtr.h"
#include "UObject/UObjectGlobals.h"

class AActor;
class FArchive;
class FConfigCacheIni;
class FLifetimeProperty;
class FObjectPreSaveContext;
class FOutputDevice;
class FProperty;
class FReferenceCollector;
class UFunction;
class UWorld;
struct FFrame;
struct FObjectInstancingGraph;
struct FOutParmRec;
struct FPrimaryAssetId;
struct FPropertyChangedEvent;

/** The base of everything that is described, named, saved, replicated and collected. */
class COREUOBJECT_API UObject : public UObjectBaseUtility
{
public:
	using ThisClass = UObject;
	using WithinClass = UObject;
	static constexpr EClassFlags StaticClassFlags = EClassFlags(CLASS_Abstract | CLASS_Native);
	static UClass* StaticClass();
	static const TCHAR* StaticPackage() { return TEXT("/Script/CoreUObject"); }
	static const TCHAR* StaticConfigName() { return TEXT("Engine"); }

	UObject() {}
	UObject(const FObjectInitializer& ObjectInitializer) {}
	~UObject() override {}

	/** Makes a part of the object that is being constructed. Only in constructors. */
	template<class TReturnType> TReturnType* CreateDefaultSubobject(FName SubobjectName, bool bTransient = false)
	{
		return static_cast<TReturnType*>(CreateDefaultSubobject(SubobjectName, TReturnType::StaticClass(), TReturnType::StaticClass(), true, bTransient));
	}
	template<class TReturnType, class TClassToConstructByDefault> TReturnType* CreateDefaultSubobject(FName SubobjectName, bool bTransient = false)
	{
		return static_cast<TReturnType*>(
			CreateDefaultSubobject(SubobjectName, TReturnType::StaticClass(), TClassToConstructByDefault::StaticClass(), true, bTransient));
	}
	/** A part that subclasses may leave out: null then. */
	template<class TReturnType> TReturnType* CreateOptionalDefaultSubobject(FName SubobjectName, bool bTransient = false)
	{
		return static_cast<TReturnType*>(CreateDefaultSubobject(SubobjectName, TReturnType::StaticClass(), TReturnType::StaticClass(), false, bTransient));
	}
	template<class TReturnType, class TClassToConstructByDefault> TReturnType* CreateOptionalDefaultSubobject(FName SubobjectName, bool bTransient = false)
	{
		return static_cast<TReturnType*>(
			CreateDefaultSubobject(SubobjectName, TReturnType::StaticClass(), TClassToConstructByDefault::StaticClass(), false, bTransient));
	}
	/** No editor here: always null. */
	template<class TReturnType> TReturnType* CreateEditorOnlyDefaultSubobject(FName SubobjectName, bool bTransient = false) { return nullptr; }
	UObject* CreateDefaultSubobject(FName SubobjectFName, UClass* ReturnType, UClass* ClassToCreateByDefault, bool bIsRequired, bool bIsTransient);

	// Life

	/** After the constructor, with all default values, configuration and subobjects in place. */
	virtual void PostInitProperties() {}
	virtual void PostReinitProperties() {}
	/** After the default object of a class has its configuration. */
	virtual void PostCDOContruct() {}
	/** After saved or content values were applied. */
	virtual void PostLoad();
	virtual void PostLoadSubobjects(FObjectInstancingGraph* OuterInstanceGraph);
	virtual void PreSave(FObjectPreSaveContext SaveContext);
	virtual void PostRename(UObject* OldOuter, const FName OldName) {}
	virtual void PreDuplicate(struct FObjectDuplicationParameters& DupParams) {}
	virtual void PostDuplicate(bool bDuplicateForPIE) {}
	virtual void PostEditImport() {}
	virtual void ShutdownAfterError() {}

	/** The collector gave the object up: let go of what others hold. Call the base last. */
	virtual void BeginDestroy();
	/** True when no other thread needs the object any more; FinishDestroy waits for it. */
	virtual bool IsReadyForFinishDestroy() { return true; }
	virtual void FinishDestroy();
	virtual bool IsDestructionThreadSafe() const { return false; }
	virtual bool IsPostLoadThreadSafe() const { return false; }

	void ConditionalPostLoad();
	void ConditionalPostLoadSubobjects(FObjectInstancingGraph* OuterInstanceGraph = nullptr);
	bool ConditionalBeginDestroy();
	bool ConditionalFinishDestroy();

	// Names and paths

	virtual bool Rename(const TCHAR* NewName = nullptr, UObject* NewOuter = nullptr, uint32 Flags = 0);

	/** The object that new ones like this take their values from: the matching part of the outer's archetype, or the class's default object. */
	UObject* GetArchetype() const;
	static UObject* GetArchetypeFromRequiredInfo(const UClass* Class, const UObject* Outer, FName Name, EObjectFlags ObjectFlags);
	bool IsBasedOnArchetype(const UObject* const SomeObject) const;
	bool IsInBlueprint() const;

	// Parts

	void GetDefaultSubobjects(TArray<UObject*>& OutDefaultSubobjects) const;
	UObject* GetDefaultSubobjectByName(FName ToFind) const;
	template<typename T> T* GetDefaultSubobjectByName(FName ToFind) const;
	void InstanceSubobjectTemplates(FObjectInstancingGraph* InstanceGraph = nullptr);

	// Bytes and text

	virtual void Serialize(FArchive& Ar);
	/** The described properties: with tags, unless the archive wants them plain. */
	void SerializeScriptProperties(FArchive& Ar) const;
	virtual bool NeedsLoadForClient() const { return true; }
	virtual bool NeedsLoadForServer() const { return true; }
	virtual bool NeedsLoadForEditorGame() const { return false; }
	virtual bool IsEditorOnly() const { return false; }
	virtual bool IsAsset() const;
	/** What the asset registry knows of an asset that is not loaded. */
	struct FAssetRegistryTag
	{
		enum ETagType
		{
			TT_Hidden,
			TT_Alphabetical,
			TT_Numerical,
			TT_Dimensional,
			TT_Chronological
		};

		FName Name;
		FString Value;
		ETagType Type = TT_Alphabetical;
	};
	virtual FPrimaryAssetId GetPrimaryAssetId() const;
	virtual void GetAssetRegistryTags(TArray<FAssetRegistryTag>& OutTags) const;
	virtual FString GetDesc() { return FString(); }
	FString GetDetailedInfo() const { return GetDetailedInfoInternal(); }

	// Configuration

	/** Reads the config properties of the object, from the sections of its class and, for inherited ones, of the bases. */
	void LoadConfig(UClass* ConfigClass = nullptr, const TCHAR* Filename = nullptr, uint32 PropagationFlags = 0, FProperty* PropertyToLoad = nullptr);
	void ReloadConfig(UClass* ConfigClass = nullptr, const TCHAR* Filename = nullptr, uint32 PropagationFlags = 0, FProperty* PropertyToLoad = nullptr);
	void SaveConfig(
		uint64 RequiredPropertyFlags = CPF_Config, const TCHAR* Filename = nullptr, FConfigCacheIni* Config = nullptr, bool bAllowCopyToDefaultObject = true);
	bool TryUpdateDefaultConfigFile(const FString& SpecificFileLocation = FString(), bool bWarnIfFail = true);
	void UpdateDefaultConfigFile(const FString& SpecificFileLocation = FString()) { TryUpdateDefaultConfigFile(SpecificFileLocation); }
	FString GetDefaultConfigFilename() const;
	virtual void OverrideConfigSection(FString& SectionName) {}
	virtual void OverridePerObjectConfigSection(FString& SectionName) {}
	virtual const TCHAR* GetConfigOverridePlatform() const { return nullptr; }

	// Functions

	UFunction* FindFunction(FName InName) const;
	UFunction* FindFunctionChecked(FName InName) const;

	/** Runs a function with its parameter block. A network function goes where GetFunctionCallspace says. */
	virtual void ProcessEvent(UFunction* Function, void* Parms);
	/** Whether a network function runs here, elsewhere or both. */
	virtual int32 GetFunctionCallspace(UFunction* Function, FFrame* Stack) { return FunctionCallspace::Local; }
	/** Sends a call to the other side. False if there is no way. */
	virtual bool CallRemoteFunction(UFunction* Function, void* Parms, FOutParmRec* OutParms, FFrame* Stack) { return false; }

	/** Runs "Function Arg1 Arg2" as typed on the console. Without bForceCallWithNonExec only functions marked exec. */
	bool CallFunctionByNameWithArguments(const TCHAR* Cmd, FOutputDevice& Ar, UObject* Executor, bool bForceCallWithNonExec = false);
	virtual bool ProcessConsoleExec(const TCHAR* Cmd, FOutputDevice& Ar, UObject* Executor);

	// World and network

	virtual UWorld* GetWorld() const;
	UWorld* GetWorldChecked(bool& bSupported) const;
	bool ImplementsGetWorld() const;

	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const {}
	virtual bool IsNameStableForNetworking() const;
	virtual bool IsFullNameStableForNetworking() const;
	virtual bool IsSupportedForNetworking() const;
	virtual void GetSubobjectsWithStableNamesForNetworking(TArray<UObject*>& ObjList) {}
	virtual void PreNetReceive() {}
	virtual void PostNetReceive() {}
	virtual void PostRepNotifies() {}
	virtual void PreDestroyFromReplication() {}

	/** References that no property tells of. Classes with some declare a static function of the same name. */
	static void AddReferencedObjects(UObject* InThis, FReferenceCollector& Collector) {}
	/** Calls that of the object's class. */
	void CallAddReferencedObjects(FReferenceCollector& Collector);

protected:
	virtual FString GetDetailedInfoInternal() const { return FString(); }
};

/** False for null, for objects marked as garbage and for those that the collector has given up. */
FORCEINLINE bool IsValid(const UObject* Test) { return Test && !Test->HasAnyFlags(EObjectFlags(RF_MirroredGarbage | RF_Unreachable | RF_BeginDestroyed)); }

template<typename T> T* UObject::GetDefaultSubobjectByName(FName ToFind) const { return Cast<T>(GetDefaultSubobjectByName(ToFind)); }

/** References to objects of any class. How they are stored is the archive's affair. */
template<typename T, std::enable_if_t<std::is_convertible_v<T*, UObject*> && !std::is_same_v<UObject, T>, int> = 0>
FArchive& operator<<(FArchive& Ar, T*& Value)
{
	return Ar << reinterpret_cast<UObject*&>(Value);
}

/** The object if it is valid, else null. */
template<typename T> FORCEINLINE T* GetValid(T* Test) { return IsValid(Test) ? Test : nullptr; }
