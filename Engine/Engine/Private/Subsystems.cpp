/*
 * Creates one subsystem for each suitable class below a base type and manages their lifetime.
 * Initialize collects the classes and builds the subsystems, which may request others through
 * InitializeDependency while they start. Lookups go through a cache that is emptied whenever the
 * set changes. The owner given to Initialize becomes the outer of the subsystems, and their typed
 * getters find the game instance, local player or world through it.
 */
#include "Subsystems/EngineSubsystem.h"
#include "Subsystems/GameInstanceSubsystem.h"
#include "Subsystems/LocalPlayerSubsystem.h"
#include "Subsystems/SubsystemCollection.h"
#include "Subsystems/WorldSubsystem.h"

#include "Engine/GameInstance.h"
#include "Engine/LocalPlayer.h"
#include "Engine/World.h"
#include "UObject/UObjectHash.h"

FSubsystemCollectionBase::FSubsystemCollectionBase(UClass* InBaseType)
	: BaseType(InBaseType)
{}

FSubsystemCollectionBase::~FSubsystemCollectionBase() = default;

void FSubsystemCollectionBase::Initialize(UObject* NewOuter)
{
	// A second call does nothing until Deinitialize has cleared the owner.
	if (Outer)
	{
		return;
	}
	Outer = NewOuter;
	TArray<UClass*> Classes;
	GetDerivedClasses(BaseType, Classes, true);
	// The order must not depend on that in which the libraries were loaded.
	Classes.Sort([](const UClass& A, const UClass& B) { return A.GetPathName() < B.GetPathName(); });
	// A class may already have been created as a dependency of an earlier one; then the call
	// returns the existing instance.
	for (UClass* Class : Classes)
	{
		AddAndInitializeSubsystem(Class);
	}
}

void FSubsystemCollectionBase::Deinitialize()
{
	// Runs backwards through the order in which the subsystems were added.
	for (int32 Index = Subsystems.Num() - 1; Index >= 0; --Index)
	{
		USubsystem* Subsystem = Subsystems[Index];
		if (Subsystem->InternalOwningSubsystem == this)
		{
			Subsystem->Deinitialize();
			Subsystem->InternalOwningSubsystem = nullptr;
		}
	}
	Subsystems.Empty();
	Found.Empty();
	Outer = nullptr;
}

USubsystem* FSubsystemCollectionBase::InitializeDependency(TSubclassOf<USubsystem> SubsystemClass)
{
	// A null class, or one outside the base type of this collection, gives null.
	return SubsystemClass && SubsystemClass->IsChildOf(BaseType) ? AddAndInitializeSubsystem(SubsystemClass) : nullptr;
}

USubsystem* FSubsystemCollectionBase::AddAndInitializeSubsystem(UClass* SubsystemClass)
{
	for (USubsystem* Subsystem : Subsystems)
	{
		// The class must match exactly, so a base class and a class derived from it can both have
		// an instance.
		if (Subsystem->GetClass() == SubsystemClass)
		{
			return Subsystem;
		}
	}
	// The question goes to the class default object, because no instance exists yet. Outer is null
	// before Initialize and after Deinitialize, and then nothing is created.
	if (!Outer || SubsystemClass->HasAnyClassFlags(CLASS_Abstract | CLASS_NewerVersionExists)
		|| !GetDefault<USubsystem>(SubsystemClass)->ShouldCreateSubsystem(Outer))
	{
		return nullptr;
	}
	USubsystem* Subsystem = NewObject<USubsystem>(Outer, SubsystemClass);
	// Added before its Initialize runs, so two subsystems that depend on each other find the
	// existing instance instead of recursing without end. In such a circle, the one returned may
	// not have finished its initialization.
	Subsystems.Add(Subsystem);
	// A cached null or a cached derived instance could be wrong now that there is a new subsystem.
	Found.Empty();
	Subsystem->InternalOwningSubsystem = this;
	Subsystem->Initialize(*this);
	return Subsystem;
}

USubsystem* FSubsystemCollectionBase::GetSubsystemInternal(UClass* SubsystemClass) const
{
	// Null results are cached too, so a repeated search for a missing class skips the loop.
	if (USubsystem* const* Known = Found.Find(SubsystemClass))
	{
		return *Known;
	}
	USubsystem* Result = nullptr;
	for (USubsystem* Subsystem : Subsystems)
	{
		// An exact match wins and ends the search. Otherwise the first instance of a derived class
		// is the result.
		if (Subsystem->GetClass() == SubsystemClass)
		{
			Result = Subsystem;
			break;
		}
		if (!Result && Subsystem->IsA(SubsystemClass))
		{
			Result = Subsystem;
		}
	}
	if (IsInGameThread()) // other threads only read the results
	{
		Found.Add(SubsystemClass, Result);
	}
	return Result;
}

// Reports the subsystems to the garbage collector, which would otherwise not see these references.
void FSubsystemCollectionBase::AddReferencedObjects(FReferenceCollector& Collector) { Collector.AddReferencedObjects(Subsystems); }

// ---------------------------------------------------------------------------------------------------------------------

UGameInstance* UGameInstanceSubsystem::GetGameInstance() const { return GetTypedOuter<UGameInstance>(); }

UWorld* UGameInstanceSubsystem::GetWorld() const
{
	const UGameInstance* GameInstance = GetGameInstance();
	return GameInstance ? GameInstance->GetWorld() : nullptr;
}

ULocalPlayer* ULocalPlayerSubsystem::GetLocalPlayer() const { return GetTypedOuter<ULocalPlayer>(); }

UWorld* UWorldSubsystem::GetWorld() const { return GetTypedOuter<UWorld>(); }

bool UWorldSubsystem::ShouldCreateSubsystem(UObject* Outer) const
{
	const UWorld* World = Cast<UWorld>(Outer);
	// The cast gives null for an owner that is not a world, and then no subsystem is created.
	return Super::ShouldCreateSubsystem(Outer) && World && DoesSupportWorldType(World->WorldType);
}

bool UWorldSubsystem::DoesSupportWorldType(const EWorldType::Type WorldType) const
{
	// Other world types, such as previews, get no subsystem unless a class overrides this.
	return WorldType == EWorldType::Game || WorldType == EWorldType::Editor || WorldType == EWorldType::PIE;
}

// The class default object is a template and must not tick like a real instance.
ETickableTickType UTickableWorldSubsystem::GetTickableTickType() const { return IsTemplate() ? ETickableTickType::Never : ETickableTickType::Always; }

void UTickableWorldSubsystem::Initialize(FSubsystemCollectionBase& Collection)
{
	Super::Initialize(Collection);
	bInitialized = true;
}

void UTickableWorldSubsystem::Deinitialize()
{
	bInitialized = false;
	Super::Deinitialize();
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(Subsystem)
#include UE_INLINE_GENERATED_CPP_BY_NAME(EngineSubsystem)
#include UE_INLINE_GENERATED_CPP_BY_NAME(GameInstanceSubsystem)
#include UE_INLINE_GENERATED_CPP_BY_NAME(LocalPlayerSubsystem)
#include UE_INLINE_GENERATED_CPP_BY_NAME(WorldSubsystem)
