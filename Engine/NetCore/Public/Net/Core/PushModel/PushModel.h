#pragma once

#include "UObject/Class.h"
#include "UObject/Object.h"

#include <atomic>

/**
 * Tells the network which replicated properties have changed, so that it need not compare them all.
 *
 * Any thread may mark properties, as long as no two threads mark those of the same object. Marks on an
 * object that is not replicated yet are ignored, because its first update carries all properties anyway.
 */
namespace UEPushModelPrivate
{
	/** The properties of a replicated object that were marked since they were last sent. It belongs to the net driver of the object's world. */
	class NETCORE_API FDirtyMarks
	{
	public:
		FDirtyMarks(const UObject* InObject, int32 NumProperties, std::atomic<FDirtyMarks*>& InQueue);
		~FDirtyMarks();
		FDirtyMarks(const FDirtyMarks&) = delete;
		FDirtyMarks& operator=(const FDirtyMarks&) = delete;

		void Mark(int32 RepIndex);
		/** Returns the marks of 64 properties as bits, and clears them. */
		uint64 Take(int32 Word) { return Words[Word].exchange(0, std::memory_order_acquire); }
		int32 NumWords() const { return WordCount; }

		/** Empties a queue and returns its first element; Dequeue leads from each element to the next. Each element may be queued again from then on. */
		static FDirtyMarks* TakeQueue(std::atomic<FDirtyMarks*>& Queue) { return Queue.exchange(nullptr, std::memory_order_acquire); }
		FDirtyMarks* Dequeue();

		void* Owner = nullptr;

	private:
		std::atomic<uint64>* Words;
		std::atomic<FDirtyMarks*>& Queue;
		FDirtyMarks* Next = nullptr;
		std::atomic<bool> bIsQueued = false;
		int32 WordCount;
		uint32 ObjectIndex;
	};

	NETCORE_API void MarkPropertyDirty(const UObject* Object, int32 RepIndex);
	/** Returns the index of a property among the replicated properties of its class. Ends the process if the class has no such property. */
	NETCORE_API int32 FindRepIndex(const UClass* Class, const TCHAR* PropertyName);
}

#define MARK_PROPERTY_DIRTY(Object, Property) UEPushModelPrivate::MarkPropertyDirty(Object, (Property)->RepIndex)

#define UE_REP_INDEX_OF(ClassName, PropertyName) \
	( \
		[]() \
		{ \
			static const int32 Index = UEPushModelPrivate::FindRepIndex(ClassName::StaticClass(), TEXT(#PropertyName)); \
			return Index; \
		}())

#define MARK_PROPERTY_DIRTY_FROM_NAME(ClassName, PropertyName, Object) UEPushModelPrivate::MarkPropertyDirty(Object, UE_REP_INDEX_OF(ClassName, PropertyName))
