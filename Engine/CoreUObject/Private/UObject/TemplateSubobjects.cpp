/*
 * Looks up the direct subobjects of a template by name in lists that a thread builds on first use.
 * A shared generation number keeps the lists current: NotifyNameChanged raises it, and the next
 * template lookup on a thread notices the difference and starts with an empty map. Objects that
 * are not templates go straight to StaticFindObjectFast.
 */
#include "TemplateSubobjects.h"

#include "Containers/Map.h"
#include "UObject/Object.h"
#include "UObject/UObjectGlobals.h"
#include "UObject/UObjectHash.h"

#include <atomic>

namespace
{
	std::atomic<uint64> TemplateGeneration{ 0 };

	struct FNamedSubobject
	{
		FName Name;
		UObject* Object;
	};

	const TArray<FNamedSubobject>& GetSubobjects(const UObject* Template)
	{
		thread_local TMap<const UObject*, TArray<FNamedSubobject>> SubobjectsByTemplate;
		thread_local uint64 SeenGeneration = 0;

		// The number is read before a list is built. If a template changes during the building,
		// the next call sees a newer number and builds again.
		const uint64 Generation = TemplateGeneration.load(std::memory_order_acquire);
		if (SeenGeneration != Generation)
		{
			SeenGeneration = Generation;
			SubobjectsByTemplate.Reset();
		}
		if (const TArray<FNamedSubobject>* Known = SubobjectsByTemplate.Find(Template))
		{
			return *Known;
		}
		TArray<FNamedSubobject>& Subobjects = SubobjectsByTemplate.Add(Template);
		ForEachObjectWithOuter(Template, [&Subobjects](UObject* Object) { Subobjects.Add({ Object->GetFName(), Object }); }, false);
		return Subobjects;
	}
}

UObject* TemplateSubobjects::Find(UObject* Template, FName Name)
{
	if (!Template->IsTemplate())
	{
		return StaticFindObjectFast(nullptr, Template, Name);
	}
	for (const FNamedSubobject& Subobject : GetSubobjects(Template))
	{
		if (Subobject.Name == Name && !Subobject.Object->HasAnyFlags(RF_Unreachable))
		{
			return Subobject.Object;
		}
	}
	return nullptr;
}

void TemplateSubobjects::NotifyNameChanged(const UObjectBase* Object)
{
	// The removal of a template counts as a change too, because another object may get its address.
	if (static_cast<const UObject*>(Object)->IsTemplate())
	{
		TemplateGeneration.fetch_add(1, std::memory_order_release);
	}
}
