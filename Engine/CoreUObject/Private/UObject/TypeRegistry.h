#pragma once

#include <atomic>
#include <mutex>

#include "Containers/Array.h"
#include "Containers/Map.h"
#include "UObject/Class.h"
#include "UObject/GeneratedTypes.h"

/** Builds type objects from the tables of loaded libraries, and removes them when a library goes. */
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

	/** Builds all types that are announced and not built. */
	static void BuildAnnounced();
	/** The package of a library's types. */
	static UPackage* FindOrMakePackage(FName Name);

	/** Makes a function of a class from its table. Content classes do so too, for the events they answer. */
	static UFunction* MakeFunction(const ReflectedTypes::FFunction& Table, UObject* Outer, EInternalObjectFlags InternalFlags);
	/** Ties a new class to its base: flags, functions, configuration, what it keeps alive. */
	static void LinkClass(UClass* Class);

	/** Destroys all objects of the package's classes and of those derived from them; the types stay. */
	void DestroyInstances(FName Package);

private:
	std::recursive_mutex Lock;
	TMap<const void*, UField*> Built; // by table, also those under construction
	TArray<UStruct*> Unfinished; // built, but members of other types were not looked at yet
	int32 BuildDepth = 0;
	ReflectedTypes::FRegistration* Loaded = nullptr;
	static std::atomic<ReflectedTypes::FRegistration*> Announced; // filled by static objects, before anything else runs

	struct FBuildScope;
	void Start();
	template<typename T> static T* MakeType(const char* Name, UObject* Outer, EInternalObjectFlags InternalFlags);
	void MarkInstancedMembers(UStruct* Type);
	void RemoveTypes(FName Package);
};
