#include "Net/Core/PushModel/PushModel.h"

#include "Misc/AssertionMacros.h"
#include "UObject/UnrealType.h"

namespace UEPushModelPrivate
{
	namespace
	{
		// The marks of all objects, found by the object's index. Chunks are allocated when they are first needed, and never freed.
		constexpr uint32 ChunkSize = 64 * 1024;
		constexpr uint32 MaxChunks = 1024;
		using FPlace = std::atomic<FDirtyMarks*>;
		std::atomic<FPlace*> Chunks[MaxChunks];

		FPlace* FindPlace(uint32 ObjectIndex)
		{
			FPlace* Chunk = Chunks[ObjectIndex / ChunkSize].load(std::memory_order_acquire);
			return Chunk ? &Chunk[ObjectIndex % ChunkSize] : nullptr;
		}
	}

	FDirtyMarks::FDirtyMarks(const UObject* InObject, int32 NumProperties, std::atomic<FDirtyMarks*>& InQueue)
		: Queue(InQueue)
		, WordCount((NumProperties + 63) / 64)
		, ObjectIndex(InObject->GetUniqueID())
	{
		Words = new std::atomic<uint64>[WordCount]();
		std::atomic<FPlace*>& Chunk = Chunks[ObjectIndex / ChunkSize];
		if (!Chunk.load(std::memory_order_relaxed))
		{
			Chunk.store(new FPlace[ChunkSize](), std::memory_order_release); // only the game thread allocates chunks
		}
		FindPlace(ObjectIndex)->store(this, std::memory_order_release);
	}

	FDirtyMarks::~FDirtyMarks()
	{
		FDirtyMarks* Self = this;
		FindPlace(ObjectIndex)->compare_exchange_strong(Self, nullptr); // a newer object may have taken the index by now
		if (bIsQueued.load())
		{
			// The marks are still queued, which is rare. Take them out of the queue; no thread marks properties while objects are destroyed.
			FDirtyMarks* Others = Queue.exchange(nullptr);
			while (Others)
			{
				FDirtyMarks* const Following = Others->Next;
				if (Others != this)
				{
					Others->Next = Queue.load();
					Queue.store(Others);
				}
				Others = Following;
			}
		}
		delete[] Words;
	}

	void FDirtyMarks::Mark(int32 RepIndex)
	{
		Words[RepIndex / 64].fetch_or(1ull << (RepIndex % 64), std::memory_order_release);
		if (!bIsQueued.exchange(true, std::memory_order_acq_rel))
		{
			Next = Queue.load(std::memory_order_relaxed);
			while (!Queue.compare_exchange_weak(Next, this, std::memory_order_release, std::memory_order_relaxed))
			{
			}
		}
	}

	FDirtyMarks* FDirtyMarks::Dequeue()
	{
		FDirtyMarks* const Following = Next;
		bIsQueued.store(false, std::memory_order_release);
		return Following;
	}

	void MarkPropertyDirty(const UObject* Object, int32 RepIndex)
	{
		if (FPlace* Place = FindPlace(Object->GetUniqueID()))
		{
			FDirtyMarks* const Marks = Place->load(std::memory_order_acquire);
			if (Marks && RepIndex < Marks->NumWords() * 64)
			{
				Marks->Mark(RepIndex);
			}
		}
	}

	int32 FindRepIndex(const UClass* Class, const TCHAR* PropertyName)
	{
		const FProperty* Property = Class->FindPropertyByName(PropertyName);
		checkf(Property && Property->HasAnyPropertyFlags(CPF_Net), TEXT("%s has no replicated property %s"), *Class->GetPathName(), PropertyName);
		return Property->RepIndex;
	}
}
