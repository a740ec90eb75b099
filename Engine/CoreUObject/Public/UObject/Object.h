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

/** The base class of all objects that are reflected, named, saved, replicated and garbage collected. */
class COREUOBJECT_API UObject : public UObjectBaseUtility
{
public:
	using ThisClass = UObject;
	static constexpr EClassFlags StaticClassFlags = EClassFlags(CLASS_Abstract | CLASS_Native);
	static UClass* StaticClass();
	static const TCHAR* StaticPackage() { return TEXT("/Script/CoreUObject"); }

	UObject() {}
	UObject(const FObjectInitializer& ObjectInitializer) {}
	~UObject() override {}

	/** Creates a default subobject of the object under construction. May only be called in a constructor. */
	template<class TReturnType> TReturnType* CreateDefaultSubobject(FName SubobjectName, bool bTransient = false)
	{
		return static_cast<TReturnType*>(CreateDefaultSubobject(SubobjectName, TReturnType::StaticClass(), TReturnType::StaticClass(), true, bTransient));
	}
	template<class TReturnType, class TClassToConstructByDefault> TReturnType* CreateDefaultSubobject(FName SubobjectName, bool bTransient = false)
	{
		return static_cast<TReturnType*>(
			CreateDefaultSubobject(SubobjectName, TReturnType::StaticClass(), TClassToConstructByDefault::StaticClass(), true, bTransient));
	}
	/** Creates a default subobject that subclasses may leave out, in which case it returns null. */
	template<class TReturnType> TReturnType* CreateOptionalDefaultSubobject(FName SubobjectName, bool bTransient = false)
	{
		return static_cast<TReturnType*>(CreateDefaultSubobject(SubobjectName, TReturnType::StaticClass(), TReturnType::StaticClass(), false, bTransient));
	}
	template<class TReturnType, class TClassToConstructByDefault> TReturnType* CreateOptionalDefaultSubobject(FName SubobjectName, bool bTransient = false)
	{
		return static_cast<TReturnType*>(
			CreateDefaultSubobject(SubobjectName, TReturnType::StaticClass(), TClassToConstructByDefault::StaticClass(), false, bTransient));
	}
	UObject* CreateDefaultSubobject(FName SubobjectFName, UClass* ReturnType, UClass* ClassToCreateByDefault, bool bIsRequired, bool bIsTransient);

	// Lifecycle

	/** Called after the constructor, when all default values, configuration and subobjects are in place. */
	virtual void PostInitProperties() {}
	/** Called after the default object of a class has loaded its configuration. */
	virtual void PostCDOContruct() {}
	/** Called after saved or content values were applied. */
	virtual void PostLoad();
	virtual void PreSave(FObjectPreSaveContext SaveContext);
	virtual void PostRename(UObject* OldOuter, const FName OldName) {}
	virtual void PostDuplicate(bool bDuplicateForPIE) {}

	/** Called when the garbage collector starts to destroy the object, to release its resources. Overrides call the base class last. */
	virtual void BeginDestroy();
	/** Returns whether no other thread needs the object any more. FinishDestroy is not called until it does. */
	virtual bool IsReadyForFinishDestroy() { return true; }
	virtual void FinishDestroy();
	virtual bool IsPostLoadThreadSafe() const { return false; }

	void ConditionalPostLoad();
	bool ConditionalBeginDestroy();
	bool ConditionalFinishDestroy();

	// Names and paths

	virtual bool Rename(const TCHAR* NewName = nullptr, UObject* NewOuter = nullptr, uint32 Flags = 0);

	/** Returns the template that this object took its values from: the matching subobject of the outer's archetype, or the class default object. */
	UObject* GetArchetype() const;
	static UObject* GetArchetypeFromRequiredInfo(const UClass* Class, const UObject* Outer, FName Name, EObjectFlags ObjectFlags);
	bool IsBasedOnArchetype(const UObject* const SomeObject) const;

	// Subobjects

	void GetDefaultSubobjects(TArray<UObject*>& OutDefaultSubobjects) const;
	UObject* GetDefaultSubobjectByName(FName ToFind) const;
	template<typename T> T* GetDefaultSubobjectByName(FName ToFind) const;

	// Serialization

	virtual void Serialize(FArchive& Ar);
	/** Serializes the reflected properties, with tags unless the archive asks for the untagged form. */
	void SerializeScriptProperties(FArchive& Ar) const;
	virtual bool IsEditorOnly() const { return false; }
	virtual FPrimaryAssetId GetPrimaryAssetId() const;

	// Configuration

	/** Reads the config properties of the object, from the sections of its class and, for inherited ones, of the bases. */
	void LoadConfig(UClass* ConfigClass = nullptr, const TCHAR* Filename = nullptr, uint32 PropagationFlags = 0, FProperty* PropertyToLoad = nullptr);
	void ReloadConfig(UClass* ConfigClass = nullptr, const TCHAR* Filename = nullptr, uint32 PropagationFlags = 0, FProperty* PropertyToLoad = nullptr);
	void SaveConfig(
		uint64 RequiredPropertyFlags = CPF_Config, const TCHAR* Filename = nullptr, FConfigCacheIni* Config = nullptr, bool bAllowCopyToDefaultObject = true);
	virtual void OverrideConfigSection(FString& SectionName) {}
	virtual void OverridePerObjectConfigSection(FString& SectionName) {}

	// Functions

	UFunction* FindFunction(FName InName) const;
	UFunction* FindFunctionChecked(FName InName) const;

	/** Calls a function with its parameter block. A network function runs where GetFunctionCallspace says. */
	virtual void ProcessEvent(UFunction* Function, void* Parms);
	/** Returns whether a network function runs locally, remotely or both. */
	virtual int32 GetFunctionCallspace(UFunction* Function, FFrame* Stack) { return FunctionCallspace::Local; }
	/** Sends a remote call to the other end of the connection. Returns false if it cannot be sent. */
	virtual bool CallRemoteFunction(UFunction* Function, void* Parms, FOutParmRec* OutParms, FFrame* Stack) { return false; }

	/** Runs "Function Arg1 Arg2" as typed on the console. Without bForceCallWithNonExec only functions marked exec. */
	bool CallFunctionByNameWithArguments(const TCHAR* Cmd, FOutputDevice& Ar, UObject* Executor, bool bForceCallWithNonExec = false);
	virtual bool ProcessConsoleExec(const TCHAR* Cmd, FOutputDevice& Ar, UObject* Executor);

	// World and network

	virtual UWorld* GetWorld() const;

	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const {}
	virtual bool IsNameStableForNetworking() const;
	virtual bool IsFullNameStableForNetworking() const;
	virtual bool IsSupportedForNetworking() const;
	virtual void PreNetReceive() {}
	virtual void PostNetReceive() {}
	virtual void PostRepNotifies() {}
	virtual void PreDestroyFromReplication() {}

	/** Reports references that are not properties to the collector. A class that has some declares a static function of the same name. */
	static void AddReferencedObjects(UObject* InThis, FReferenceCollector& Collector) {}
	/** Calls the AddReferencedObjects of the object's class. */
	void CallAddReferencedObjects(FReferenceCollector& Collector);
};

/** Returns false for null, for objects marked as garbage, and for objects that the collector has found unreachable. */
FORCEINLINE bool IsValid(const UObject* Test) { return Test && !Test->HasAnyFlags(EObjectFlags(RF_MirroredGarbage | RF_Unreachable | RF_BeginDestroyed)); }

template<typename T> T* UObject::GetDefaultSubobjectByName(FName ToFind) const { return Cast<T>(GetDefaultSubobjectByName(ToFind)); }

/** Serializes a reference to an object of any class. The archive decides how it is stored. */
template<typename T, std::enable_if_t<std::is_convertible_v<T*, UObject*> && !std::is_same_v<UObject, T>, int> = 0>
FArchive& operator<<(FArchive& Ar, T*& Value)
{
	return Ar << reinterpret_cast<UObject*&>(Value);
}

/** Returns the object if it is valid, otherwise null. */
template<typename T> FORCEINLINE T* GetValid(T* Test) { return IsValid(Test) ? Test : nullptr; }
