#pragma once

#include "Containers/Array.h"
#include "Containers/Map.h"
#include "Containers/UnrealString.h"
#include "Delegates/Delegate.h"
#include "HAL/CriticalSection.h"
#include "Modules/ModuleInterface.h"
#include "Templates/UniquePtr.h"
#include "UObject/NameTypes.h"

enum class EModuleLoadResult
{
	Success,
	FileNotFound, // there is no library of this name
	CouldNotBeLoadedByOS, // the log gives the reason
	FailedToInitialize // the library has no module of this name
};

enum class EModuleChangeReason
{
	ModuleLoaded, // broadcast after StartupModule
	ModuleUnloaded // broadcast after ShutdownModule, while the library is still loaded
};

DECLARE_MULTICAST_DELEGATE_TwoParams(FModulesChangedEvent, FName, EModuleChangeReason);
DECLARE_MULTICAST_DELEGATE_TwoParams(FProcessLoadedObjectsEvent, FName, bool);

/**
 * Loads, starts and unloads modules. A module lies in the shared library of its name, or in one that is already
 * loaded. A library that was loaded for a module is unloaded with the last of its modules. Game thread only.
 */
class CORE_API FModuleManager
{
public:
	static FModuleManager& Get();

	IModuleInterface* LoadModule(FName InModuleName);
	IModuleInterface& LoadModuleChecked(FName InModuleName);
	IModuleInterface* LoadModuleWithFailureReason(FName InModuleName, EModuleLoadResult& OutFailureReason);
	/**
	 * Unloads a module. Returns false if it was not loaded, or if its library stays in memory because something
	 * else still uses it. With bIsShutdown the process is ending, and the library always stays in memory.
	 */
	bool UnloadModule(FName InModuleName, bool bIsShutdown = false);

	bool IsModuleLoaded(FName InModuleName) const { return GetModule(InModuleName) != nullptr; }
	IModuleInterface* GetModule(FName InModuleName) const;

	FModulesChangedEvent& OnModulesChanged() { return ModulesChangedEvent; }
	/** Is broadcast after a library has been loaded and before its module starts, so that its types can be registered. */
	FProcessLoadedObjectsEvent& OnProcessLoadedObjectsCallback() { return ProcessLoadedObjectsEvent; }

	template<typename TModuleInterface> static TModuleInterface& LoadModuleChecked(FName ModuleName)
	{
		return static_cast<TModuleInterface&>(Get().LoadModuleChecked(ModuleName));
	}

	using FInitializer = IModuleInterface* (*)();

	/** Registers a module while its library is loaded. IMPLEMENT_MODULE creates it. */
	struct CORE_API FRegistrant
	{
		FRegistrant(const TCHAR* InName, FInitializer InInitializer);
		~FRegistrant();

		const FName Name;
		const FInitializer Initializer;
	};

private:
	struct FModuleInfo
	{
		FName Name;
		IModuleInterface* Module = nullptr;
		void* Handle = nullptr; // the library, if it was loaded for this module
		FString Filename;
	};

	FModuleManager() = default;

	FString FindLibrary(FName InModuleName) const;
	const FRegistrant* FindRegistrant(FName InModuleName) const;

	TArray<const FRegistrant*> Registrants;
	TArray<FModuleInfo> Modules; // in the order in which they were loaded
	FModulesChangedEvent ModulesChangedEvent;
	FProcessLoadedObjectsEvent ProcessLoadedObjectsEvent;
};

#define IMPLEMENT_MODULE(ModuleImplClass, ModuleName) \
	static const FModuleManager::FRegistrant ModuleName##Registrant(TEXT(#ModuleName), []() -> IModuleInterface* { return new ModuleImplClass(); });
#define IMPLEMENT_GAME_MODULE(ModuleImplClass, ModuleName) IMPLEMENT_MODULE(ModuleImplClass, ModuleName)
#define IMPLEMENT_PRIMARY_GAME_MODULE(ModuleImplClass, ModuleName, GameName) IMPLEMENT_MODULE(ModuleImplClass, ModuleName)

/** Sets the name of the program that was built. */
struct CORE_API FTargetNameRegistration
{
	explicit FTargetNameRegistration(const TCHAR* TargetName);
};
#define IMPLEMENT_TARGET_NAME_REGISTRATION(TargetName) static const FTargetNameRegistration TargetNameRegistration(TEXT(TargetName));

/** Passes the public key for the signatures of content archives to the engine, while the library is loaded. */
struct CORE_API FSigningKeyRegistration
{
	using FCallback = void (*)(TArray<uint8>& OutExponent, TArray<uint8>& OutModulus);

	explicit FSigningKeyRegistration(FCallback Callback);
	~FSigningKeyRegistration();
};
