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
	FileNotFound, // no library of that name
	CouldNotBeLoadedByOS, // the log says why
	FailedToInitialize // the library has no module of that name
};

enum class EModuleChangeReason
{
	ModuleLoaded, // after StartupModule
	ModuleUnloaded // after ShutdownModule, while the library is still there
};

DECLARE_MULTICAST_DELEGATE_TwoParams(FModulesChangedEvent, FName, EModuleChangeReason);
DECLARE_MULTICAST_DELEGATE_TwoParams(FProcessLoadedObjectsEvent, FName, bool);

/**
 * Loads modules, starts them and lets them go. A module lies in the shared library of its name, or in one that is loaded
 * already. When the last module of a library that was loaded here goes, the library goes with it. Game thread only.
 */
class CORE_API FModuleManager
{
public:
	static FModuleManager& Get();

	IModuleInterface* LoadModule(FName InModuleName);
	IModuleInterface& LoadModuleChecked(FName InModuleName);
	IModuleInterface* LoadModuleWithFailureReason(FName InModuleName, EModuleLoadResult& OutFailureReason);
	/**
	 * False when the module was not loaded, or when its library stays in memory because something else still holds it. With
	 * bIsShutdown the process ends, and the library stays in any case.
	 */
	bool UnloadModule(FName InModuleName, bool bIsShutdown = false);

	bool IsModuleLoaded(FName InModuleName) const { return GetModule(InModuleName) != nullptr; }
	IModuleInterface* GetModule(FName InModuleName) const;

	FModulesChangedEvent& OnModulesChanged() { return ModulesChangedEvent; }
	/** After a library has been loaded and before its module starts: its types can be built now. */
	FProcessLoadedObjectsEvent& OnProcessLoadedObjectsCallback() { return ProcessLoadedObjectsEvent; }

	template<typename TModuleInterface> static TModuleInterface& LoadModuleChecked(FName ModuleName)
	{
		return static_cast<TModuleInterface&>(Get().LoadModuleChecked(ModuleName));
	}

	using FInitializer = IModuleInterface* (*)();

	/** Makes a module known for as long as its library is loaded. IMPLEMENT_MODULE creates it. */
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
		void* Handle = nullptr; // the library, when it was loaded for this module
		FString Filename;
	};

	FModuleManager() = default;

	FString FindLibrary(FName InModuleName) const;
	const FRegistrant* FindRegistrant(FName InModuleName) const;

	TArray<const FRegistrant*> Registrants;
	TArray<FModuleInfo> Modules; // in the order of loading
	FModulesChangedEvent ModulesChangedEvent;
	FProcessLoadedObjectsEvent ProcessLoadedObjectsEvent;
};

#define IMPLEMENT_MODULE(ModuleImplClass, ModuleName) \
	static const FModuleManager::FRegistrant ModuleName##Registrant(TEXT(#ModuleName), []() -> IModuleInterface* { return new ModuleImplClass(); });
#define IMPLEMENT_GAME_MODULE(ModuleImplClass, ModuleName) IMPLEMENT_MODULE(ModuleImplClass, ModuleName)
#define IMPLEMENT_PRIMARY_GAME_MODULE(ModuleImplClass, ModuleName, GameName) IMPLEMENT_MODULE(ModuleImplClass, ModuleName)

/** Tells the engine the name of the build target. */
struct CORE_API FTargetNameRegistration
{
	explicit FTargetNameRegistration(const TCHAR* TargetName);
};
#define IMPLEMENT_TARGET_NAME_REGISTRATION(TargetName) static const FTargetNameRegistration TargetNameRegistration(TEXT(TargetName));

/** Supplies the engine with the public key of the content's signatures for as long as the library is loaded. */
struct CORE_API FSigningKeyRegistration
{
	using FCallback = void (*)(TArray<uint8>& OutExponent, TArray<uint8>& OutModulus);

	explicit FSigningKeyRegistration(FCallback Callback);
	~FSigningKeyRegistration();
};
