#include "Reachability.h"

#include "Async/ParallelFor.h"
#include "Async/TaskGraphInterfaces.h"
#include "HAL/IConsoleManager.h"
#include "Math/UnrealMathUtility.h"
#include "UObject/Class.h"
#include "UObject/ReferenceSchema.h"
#include "UObject/UObjectArray.h"

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <vector>

namespace
{
	TAutoConsoleVariable<bool> CVarAllowParallelGC(TEXT("gc.AllowParallelGC"), true, TEXT("Whether a garbage collection marks on all cores."));

	/** The workers search the object array in ranges of this size. If all objects fit into one range, the calling thread does everything alone. */
	constexpr int32 ObjectsPerRange = 16 * 1024;

	/** Remembers which objects have been reached. Any thread may mark an object. */
	class FObjectMarks
	{
	public:
		explicit FObjectMarks(int32 NumObjects)
			: Marks(NumObjects)
		{}

		bool IsMarked(int32 Index) const { return Marks[Index].load(std::memory_order_relaxed); }

		/** Marks the object as reached. Returns whether it was not marked before; the caller must then follow the references of the object. */
		FORCEINLINE bool Mark(const UObjectBase* Object)
		{
			std::atomic<bool>& bMarked = Marks[Object->GetUniqueID()];
			return !bMarked.load(std::memory_order_relaxed) && !bMarked.exchange(true, std::memory_order_relaxed);
		}

	private:
		std::vector<std::atomic<bool>> Marks;
	};

	/** Holds marked objects whose references no thread has begun to follow. Threads that have run out of objects take theirs from here. */
	class FMarkingWork
	{
	public:
		static constexpr int32 MinBatch = 32;
		static constexpr int32 MaxBatch = 1024;

		/** Returns whether a thread waits for work. */
		bool IsWanted() const { return bIsWanted.load(std::memory_order_relaxed); }

		/** Moves the last Num objects from the list of a thread to the shared list. */
		void Share(TArray<UObject*>& Objects, int32 Num)
		{
			std::lock_guard Lock(Mutex);
			MoveLast(Objects, Shared, Num);
			bIsWanted.store(false, std::memory_order_relaxed);
			Changed.notify_all();
		}

		/**
		 * Waits until there are shared objects, and moves some of them to the list of a thread. Returns false when all references have been followed.
		 * @param bWasBusy whether an earlier call of this thread returned true.
		 */
		bool Take(TArray<UObject*>& OutObjects, bool bWasBusy)
		{
			std::unique_lock Lock(Mutex);
			NumBusy -= bWasBusy;
			while (Shared.IsEmpty())
			{
				if (NumBusy == 0)
				{
					Changed.notify_all();
					return false;
				}
				bIsWanted.store(true, std::memory_order_relaxed);
				Changed.wait(Lock);
			}
			++NumBusy;
			MoveLast(Shared, OutObjects, FMath::Min(Shared.Num(), MaxBatch));
			return true;
		}

	private:
		static void MoveLast(TArray<UObject*>& From, TArray<UObject*>& To, int32 Num)
		{
			To.Append(From.GetData() + From.Num() - Num, Num);
			From.SetNum(From.Num() - Num, EAllowShrinking::No);
		}

		std::mutex Mutex;
		std::condition_variable Changed;
		TArray<UObject*> Shared;
		int32 NumBusy = 0;
		alignas(64) std::atomic<bool> bIsWanted{ false };
	};

	/**
	 * Follows references from object to object, on one thread.
	 *
	 * This mostly waits for memory. So a reference first goes into a short queue, while the object that it leads to is being prefetched.
	 */
	class FReferenceMarker final : public FReferenceCollector
	{
	public:
		FReferenceMarker(FObjectMarks& InMarks, FMarkingWork& InWork, bool bInForgetKeptGarbage)
			: Marks(InMarks)
			, Work(InWork)
			, bForgetKeptGarbage(bInForgetKeptGarbage)
		{}

		/** Hands the objects that were marked so far to the threads that call FollowAll. */
		void ShareAll()
		{
			FlushQueue();
			Work.Share(Open, Open.Num());
		}

		/** Follows references until no thread has any left to follow. */
		void FollowAll()
		{
			for (bool bWasBusy = false; Work.Take(Open, bWasBusy); bWasBusy = true)
			{
				do
				{
					FollowOpenObjects();
				} while (FlushQueue());
			}
		}

		/** Marks the object, and follows its references later. */
		void Keep(const UObjectBase* Object)
		{
			if (Marks.Mark(Object))
			{
				Open.Add(static_cast<UObject*>(const_cast<UObjectBase*>(Object)));
			}
		}

		// FReferenceSchema::Visit calls these.
		FORCEINLINE void HandleReference(UObject*& Reference, const FProperty*)
		{
			if (UObject* Object = Reference)
			{
				Enqueue({ Object, &Reference });
			}
		}

		void HandleKeptReference(UObject*& Reference, const FProperty*)
		{
			if (bForgetKeptGarbage && Reference && Reference->IsGarbage())
			{
				Reference = nullptr;
			}
			else if (Reference)
			{
				Enqueue({ Reference, nullptr });
			}
		}

		FReferenceCollector& GetCollector() { return *this; }

	protected:
		void HandleObjectReference(UObject*& Reference, const UObject*, const FProperty*) override
		{
			UObject* const Object = Reference;
			if (!Object)
			{
				return;
			}
			if (!bMayClear && !bForgetKeptGarbage)
			{
				Enqueue({ Object, nullptr });
			}
			else if (Object->IsGarbage()) // The reference may be a copy on the stack of the caller, so it must be set to null at once.
			{
				Reference = nullptr;
			}
			else
			{
				Keep(Object);
			}
		}

	private:
		struct FWaiting
		{
			UObject* Object;
			UObject** Reference; // The place of the reference, which becomes null if the object is garbage. Without a place, the object is kept even then.
		};
		static constexpr uint32 QueueSize = 32;
		static constexpr uint32 MaxFetched = 8;

		void FollowOpenObjects()
		{
			const UClass* Class = nullptr;
			const FReferenceSchema* Schema = nullptr;
			const UObject* Outer = nullptr;
			while (UObject* const Object = TakeFetched())
			{
				ShareIfWanted();
				if (Object->GetClass() != Class)
				{
					Class = Object->GetClass();
					Schema = &FReferenceSchema::Of(Class);
					Keep(Class);
				}
				if (Object->GetOuter() != Outer && Object->GetOuter())
				{
					Outer = Object->GetOuter();
					Keep(Outer);
				}
				Schema->Visit(Object, *this);
				if (Class->ClassAddReferencedObjects)
				{
					Class->ClassAddReferencedObjects(Object, *this);
				}
			}
		}

		/** Takes an object out of Open whose members were prefetched some time ago, and prefetches those of later ones. Returns null if none is left. */
		UObject* TakeFetched()
		{
			while (NumFetched < MaxFetched && Open.Num() > 0)
			{
				UObject* const Object = Open.Pop(EAllowShrinking::No);
				PrefetchMembers(Object);
				Fetched[(FirstFetched + NumFetched++) % MaxFetched] = Object;
			}
			if (NumFetched == 0)
			{
				return nullptr;
			}
			--NumFetched;
			return Fetched[FirstFetched++ % MaxFetched];
		}

		FORCEINLINE void ShareIfWanted()
		{
			if (Open.Num() >= 2 * FMarkingWork::MinBatch && Work.IsWanted())
			{
				Work.Share(Open, Open.Num() / 2);
			}
		}

		FORCEINLINE void Enqueue(const FWaiting& Waiting)
		{
			__builtin_prefetch(Waiting.Object);
			FWaiting& Oldest = Queue[Next];
			Next = (Next + 1) % QueueSize;
			if (Oldest.Object)
			{
				Follow(Oldest);
			}
			Oldest = Waiting;
		}

		FORCEINLINE void Follow(const FWaiting& Waiting)
		{
			if (UNLIKELY(Waiting.Object->IsGarbage()) && Waiting.Reference)
			{
				*Waiting.Reference = nullptr;
				return;
			}
			if (Marks.Mark(Waiting.Object))
			{
				Open.Add(Waiting.Object);
				ShareIfWanted(); // A single object, such as a level, may refer to nearly all others.
			}
		}

		/** Follows the references that still wait in the queue. Returns false if there were none. */
		bool FlushQueue()
		{
			bool bAny = false;
			for (FWaiting& Waiting : Queue)
			{
				if (Waiting.Object)
				{
					bAny = true;
					Follow(Waiting);
					Waiting.Object = nullptr;
				}
			}
			return bAny;
		}

		FObjectMarks& Marks;
		FMarkingWork& Work;
		TArray<UObject*> Open; // marked objects whose references are still to be followed
		FWaiting Queue[QueueSize] = {};
		uint32 Next = 0;
		UObject* Fetched[MaxFetched]; // a ring of objects out of Open whose members are being prefetched
		uint32 FirstFetched = 0;
		uint32 NumFetched = 0;
		const bool bForgetKeptGarbage;
	};

	/** Returns the objects among the first NumObjects for which the predicate holds, in the order of their indices. */
	template<typename PredicateType> TArray<UObject*> SelectObjects(int32 NumObjects, EParallelForFlags Flags, const PredicateType& Predicate)
	{
		TArray<TArray<UObject*>> SelectedByRange;
		SelectedByRange.SetNum(FMath::DivideAndRoundUp(NumObjects, ObjectsPerRange));
		ParallelFor(
			SelectedByRange.Num(),
			[&](int32 Range)
			{
				const int32 End = FMath::Min((Range + 1) * ObjectsPerRange, NumObjects);
				for (int32 Index = Range * ObjectsPerRange; Index < End; ++Index)
				{
					FUObjectItem& Item = GUObjectArray.Item(Index);
					if (Item.Object && Predicate(Index, Item))
					{
						SelectedByRange[Range].Add(static_cast<UObject*>(Item.Object));
					}
				}
			},
			Flags);

		TArray<UObject*> Selected;
		for (const TArray<UObject*>& Objects : SelectedByRange)
		{
			Selected.Append(Objects);
		}
		return Selected;
	}

	bool IsRoot(const FUObjectItem& Item, EObjectFlags KeepFlags)
	{
		constexpr EInternalObjectFlags RootFlags = EInternalObjectFlags(
			int32(EInternalObjectFlags::RootSet) | int32(EInternalObjectFlags::Native) | int32(EInternalObjectFlags::Async));
		return Item.HasAnyFlags(RootFlags) || (KeepFlags && (Item.Object->GetFlags() & KeepFlags) && !Item.IsGarbage());
	}
}

void PrefetchMembers(const UObject* Object)
{
	constexpr int32 CacheLine = 64;
	for (int32 Offset = CacheLine, Size = Object->GetClass()->GetPropertiesSize(); Offset < Size; Offset += CacheLine)
	{
		__builtin_prefetch(reinterpret_cast<const uint8*>(Object) + Offset);
	}
}

TArray<UObject*> FindUnreachableObjects(EObjectFlags KeepFlags, bool bForgetKeptGarbage, TFunctionRef<void(FReferenceCollector&)> ReportExternalRoots)
{
	const int32 NumObjects = GUObjectArray.GetObjectArrayNum();
	const bool bParallel = CVarAllowParallelGC.GetValueOnGameThread() && NumObjects > ObjectsPerRange;
	const EParallelForFlags Flags = bParallel ? EParallelForFlags::Unbalanced : EParallelForFlags::ForceSingleThread;
	FObjectMarks Marks(NumObjects);
	FMarkingWork Work;

	FReferenceMarker RootMarker(Marks, Work, bForgetKeptGarbage);
	for (const UObject* Root : SelectObjects(NumObjects, Flags, [KeepFlags](int32, const FUObjectItem& Item) { return IsRoot(Item, KeepFlags); }))
	{
		RootMarker.Keep(Root);
	}
	ReportExternalRoots(RootMarker);
	RootMarker.ShareAll();

	const int32 NumThreads = bParallel ? FTaskGraphInterface::Get().GetNumWorkerThreads() + 1 : 1;
	ParallelFor(NumThreads, [&](int32) { FReferenceMarker(Marks, Work, bForgetKeptGarbage).FollowAll(); }, Flags);

	return SelectObjects(NumObjects, Flags,
		[&Marks](int32 Index, FUObjectItem& Item)
		{
			if (Marks.IsMarked(Index))
			{
				return false;
			}
			Item.SetFlags(EInternalObjectFlags::Unreachable);
			static_cast<UObject*>(Item.Object)->SetFlags(RF_Unreachable);
			return true;
		});
}
