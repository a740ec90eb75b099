#include "Tickable.h"

#include "Engine/World.h"

namespace
{
	/** The objects in the order in which they were created. An object that is destroyed during the iteration leaves a null entry. */
	struct FTickableList
	{
		TArray<FTickableGameObject*> Objects;
		int32 Depth = 0;

		static FTickableList& Get()
		{
			static FTickableList* const List = new FTickableList;
			return *List;
		}
	};
}

FTickableGameObject::FTickableGameObject() { FTickableList::Get().Objects.Add(this); }

FTickableGameObject::~FTickableGameObject()
{
	FTickableList& List = FTickableList::Get();
	const int32 Index = List.Objects.Find(this);
	if (List.Depth > 0)
	{
		List.Objects[Index] = nullptr;
	}
	else
	{
		List.Objects.RemoveAt(Index);
	}
}

void FTickableGameObject::TickObjects(UWorld* World, ELevelTick TickType, bool bIsPaused, float DeltaSeconds)
{
	FTickableList& List = FTickableList::Get();
	++List.Depth;
	const int32 Num = List.Objects.Num(); // objects that are created during the iteration start in the next frame
	for (int32 Index = 0; Index < Num; ++Index)
	{
		FTickableGameObject* Object = List.Objects[Index];
		if (!Object)
		{
			continue;
		}
		if (Object->TickType == ETickableTickType::NewObject)
		{
			Object->TickType = Object->GetTickableTickType();
		}
		if (Object->TickType != ETickableTickType::Never && Object->IsAllowedToTick() && Object->GetTickableGameObjectWorld() == World
			&& (!bIsPaused || Object->IsTickableWhenPaused()) && (Object->TickType == ETickableTickType::Always || Object->IsTickable()))
		{
			Object->Tick(DeltaSeconds);
		}
	}
	if (--List.Depth == 0)
	{
		List.Objects.RemoveAll([](const FTickableGameObject* Object) { return Object == nullptr; });
	}
}
