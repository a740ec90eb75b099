#pragma once

#include <atomic>
#include <mutex>

#include "Containers/Array.h"
#include "Containers/Map.h"
#include "UObject/Class.h"
#include "UObject/GeneratedTypes.h"

/** Builds the reflected types from the tables of loaded libraries, and removes them when a library is unloaded. */
class FTypeRegistry
{
public:
	static FTypeRegistry& Get();

	UField* Build(const ReflectedTypes::FClass& Table);
	UField* Build(const ReflectedTypes::FStruct& Table);
	UField* Build(const ReflectedTypes::FEnum& Table);
	UField* Build(const ReflectedTypes::FFunction& Table, const char* Package);

	static void Add(ReflectedTypes::FRegistration* Registration);
	static void Remove(ReflectedTypes::FRegistration* Registration);

	/** Builds all registered types that do not exist yet. */
	static void BuildAnnounced();
	/** Returns the package for the types of a library. */
	static UPackage* FindOrMakePackage(FName Name);

	/** Creates a function of a class from its table. Content classes also use it for the events that they implement. */
	static UFunction* MakeFunction(const ReflectedTypes::FFunction& Table, UObject* Outer, EInternalObjectFlags InternalFlags);
	/** Completes a new class with what it inherits: flags, functions and configuration. */
	static void LinkClass(UClass* Class);

	/** Destroys all objects whose class belongs to the package or derives from one that does. The classes remain. */
	void DestroyInstances(FName Package);

private:
	std::recursive_mutex Lock;
	TMap<const void*, UField*> Built; // by their table; includes types that are being built
	TArray<UStruct*> Unfinished; // these types are built, but the types of their members may not be
	int32 BuildDepth = 0;
	ReflectedTypes::FRegistration* Loaded = nullptr;
	static std::atomic<ReflectedTypes::FRegistration*> Announced; // static objects add to this list before main runs

	struct FBuildScope;
	void Start();
	template<typename T> static T* MakeType(const char* Name, UObject* Outer, EInternalObjectFlags InternalFlags);
	void MarkInstancedMembers(UStruct* Type);
	void RemoveTypes(FName Package);
};
