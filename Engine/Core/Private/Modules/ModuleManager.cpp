/*
 * Loads modules by name and keeps them in a list whose order tells which ones depend on others.
 * Static registrants add themselves to the manager with a name and an initializer. Loading finds
 * the registrant, opening the module's library first if there is none yet, then creates the
 * module, lists it and starts it. Unloading runs the same path backwards and frees the library
 * last. Listeners hear of both through events.
 */
#include "Modules/ModuleManager.h"

#include "CoreGlobals.h"
#include "HAL/PlatformMisc.h"
#include "HAL/PlatformProcess.h"
#include "Misc/CoreDelegates.h"
#include "Misc/Paths.h"

FModuleManager& FModuleManager::Get()
{
	// It is never destroyed, because static objects unregister from it until the very end.
	static FModuleManager& Manager = *new FModuleManager();
	return Manager;
}

FModuleManager::FRegistrant::FRegistrant(const TCHAR* InName, FInitializer InInitializer)
	: Name(InName)
	, Initializer(InInitializer)
{
	// The list holds the address of the registrant, so the destructor must take it out again.
	// Otherwise a library that is freed would leave a dangling pointer here.
	FModuleManager::Get().Registrants.Add(this);
}

FModuleManager::FRegistrant::~FRegistrant() { FModuleManager::Get().Registrants.Remove(this); }

const FModuleManager::FRegistrant* FModuleManager::FindRegistrant(FName InModuleName) const
{
	const FRegistrant* const* Found = Registrants.FindByPredicate([InModuleName](const FRegistrant* Registrant) { return Registrant->Name == InModuleName; });
	return Found ? *Found : nullptr;
}

IModuleInterface* FModuleManager::GetModule(FName InModuleName) const
{
	const FModuleInfo* Found = Modules.FindByPredicate([InModuleName](const FModuleInfo& Info) { return Info.Name == InModuleName; });
	return Found ? Found->Module : nullptr;
}

FString FModuleManager::FindLibrary(FName InModuleName) const
{
	const FString Name = FString(FPlatformProcess::GetModulePrefix()) + InModuleName.ToString() + TEXT(".") + FPlatformProcess::GetModuleExtension();
	const FString Path = FPlatformProcess::BaseDir() + Name;
	// An empty path means that the file does not exist, and LoadModuleWithFailureReason tests for
	// that.
	return FPaths::FileExists(Path) ? Path : FString();
}

IModuleInterface* FModuleManager::LoadModule(FName InModuleName)
{
	EModuleLoadResult Result;
	return LoadModuleWithFailureReason(InModuleName, Result);
}

IModuleInterface& FModuleManager::LoadModuleChecked(FName InModuleName)
{
	IModuleInterface* Module = LoadModule(InModuleName);
	checkf(Module, TEXT("The module %s cannot be loaded"), *InModuleName.ToString());
	return *Module;
}

IModuleInterface* FModuleManager::LoadModuleWithFailureReason(FName InModuleName, EModuleLoadResult& OutFailureReason)
{
	OutFailureReason = EModuleLoadResult::Success;
	// A module that is already loaded counts as a success and causes neither events nor a second
	// start.
	if (IModuleInterface* Loaded = GetModule(InModuleName))
	{
		return Loaded;
	}

	FModuleInfo Info;
	Info.Name = InModuleName;
	// A registrant that already exists needs no library, so the search for a file is skipped.
	if (!FindRegistrant(InModuleName))
	{
		Info.Filename = FindLibrary(InModuleName);
		if (Info.Filename.IsEmpty())
		{
			UE_LOG(LogCore, Warning, TEXT("There is no library for the module %s"), *InModuleName.ToString());
			OutFailureReason = EModuleLoadResult::FileNotFound;
			return nullptr;
		}
		Info.Handle = FPlatformProcess::GetDllHandle(*Info.Filename);
		if (!Info.Handle)
		{
			OutFailureReason = EModuleLoadResult::CouldNotBeLoadedByOS;
			return nullptr;
		}
	}

	// Opening the library has run the constructors of its static objects, so a registrant that was
	// missing before can be found now.
	const FRegistrant* Registrant = FindRegistrant(InModuleName);
	if (!Registrant)
	{
		UE_LOG(LogCore, Error, TEXT("The library %s has no module %s"), *Info.Filename, *InModuleName.ToString());
		// A library was opened if this point is reached, because a registrant found before would
		// have been found again.
		FPlatformProcess::FreeDllHandle(Info.Handle);
		OutFailureReason = EModuleLoadResult::FailedToInitialize;
		return nullptr;
	}

	ProcessLoadedObjectsEvent.Broadcast(InModuleName, true);
	Info.Module = Registrant->Initializer();
	// The module is added before it starts, but after the modules that it loads itself, because those must be unloaded later.
	IModuleInterface* Module = Info.Module;
	Modules.Add(Info);
	Module->StartupModule();
	// StartupModule may have changed the list, so the position is looked up again. If this module
	// loaded B and C, the list A, This, B, C becomes A, B, C, This.
	const int32 Index = Modules.IndexOfByPredicate([Module](const FModuleInfo& Other) { return Other.Module == Module; });
	if (Index != INDEX_NONE && Index + 1 < Modules.Num())
	{
		// This must be a copy, because RemoveAt destroys the element before it is added at the
		// end.
		const FModuleInfo Moved = Modules[Index];
		Modules.RemoveAt(Index);
		Modules.Add(Moved);
	}
	ModulesChangedEvent.Broadcast(InModuleName, EModuleChangeReason::ModuleLoaded);
	return Module;
}

// Returns false if the module is not loaded, but also if its library stays mapped. In the second
// case the module object is already deleted.
bool FModuleManager::UnloadModule(FName InModuleName, bool bIsShutdown)
{
	const int32 Index = Modules.IndexOfByPredicate([InModuleName](const FModuleInfo& Info) { return Info.Name == InModuleName; });
	if (Index == INDEX_NONE)
	{
		return false;
	}
	// This is a copy, because the callbacks below may change the list and move its elements.
	const FModuleInfo Info = Modules[Index];
	Info.Module->PreUnloadCallback();
	Info.Module->ShutdownModule();
	ModulesChangedEvent.Broadcast(InModuleName, EModuleChangeReason::ModuleUnloaded);
	// The entry stays until the shutdown is over, so GetModule still finds the module during it.
	// It is removed by name, because Index may be out of date by now.
	Modules.RemoveAll([InModuleName](const FModuleInfo& Other) { return Other.Name == InModuleName; });
	// The object must go before its library is freed, because the code of its destructor may lie
	// there.
	delete Info.Module;
	if (!Info.Handle || bIsShutdown)
	{
		return true; // when the process ends, the library stays in memory, because something may still call its functions
	}

	GLog->Flush();
	FPlatformProcess::FreeDllHandle(Info.Handle);
	if (FPlatformProcess::IsLibraryMapped(*Info.Filename))
	{
		UE_LOG(LogCore, Warning, TEXT("%s stays in memory, because another library or an open handle still needs it"), *Info.Filename);
		return false;
	}
	return true;
}

FTargetNameRegistration::FTargetNameRegistration(const TCHAR* TargetName) { FPlatformMisc::SetUBTTargetName(TargetName); }

FSigningKeyRegistration::FSigningKeyRegistration(FCallback Callback) { FCoreDelegates::GetPakSigningKeysDelegate().BindStatic(Callback); }

// Without this the delegate would keep a pointer to a function whose library may be gone.
FSigningKeyRegistration::~FSigningKeyRegistration() { FCoreDelegates::GetPakSigningKeysDelegate().Unbind(); }
