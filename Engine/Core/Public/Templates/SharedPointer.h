/*
 * Keeps an object alive while shared pointers own it, and lets weak pointers find out whether it
 * still exists. A pointer holds an object address and a controller, which carries both counts and
 * knows how to destroy the object. The last shared pointer destroys the object, and the last weak
 * reference deletes the controller. TSharedRef wraps a TSharedPtr and rules out null on
 * construction. The mode is part of each type, so pointers of different modes cannot share a
 * controller.
 */
#pragma once

#include "Templates/SharedPointerFwd.h"
#include "Templates/TypeHash.h"
#include "Templates/UnrealTemplate.h"

namespace SharedPointerInternals
{
	[[noreturn]] CORE_API void OnNullReference();

	/** Counts the shared and weak pointers to an object. All shared pointers together hold one weak reference. */
	template<ESPMode Mode> class TReferenceController : private FNoncopyable
	{
	public:
		virtual ~TReferenceController() = default;
		virtual void DestroyObject() = 0;

		int32 GetSharedCount() const { return Load(SharedCount); }
		// The caller must already own a shared reference, because this would also raise a count of
		// zero. Weak pointers use AddSharedIfAlive instead.
		void AddShared() { Add(SharedCount, 1); }
		void AddWeak() { Add(WeakCount, 1); }
		/** Adds a shared reference. Returns false if the object has already been destroyed. */
		bool AddSharedIfAlive()
		{
			if constexpr (Mode == ESPMode::ThreadSafe)
			{
				int32 Count = Load(SharedCount);
				while (Count != 0)
				{
					// The exchange succeeds only if the count still has the value last seen. On
					// failure it stores the current value in Count, so the loop can test for zero
					// again. If Count is 2 and another thread has made it 3, this try fails, Count
					// becomes 3, and the next try writes 4.
					if (__atomic_compare_exchange_n(&SharedCount, &Count, Count + 1, true, __ATOMIC_RELAXED, __ATOMIC_RELAXED))
						return true;
				}
				return false;
			}
			else
				return SharedCount != 0 && ++SharedCount;
		}
		void ReleaseShared()
		{
			if (Add(SharedCount, -1) == 1)
			{
				// The object goes first, while the weak reference of the shared pointers still
				// keeps the controller alive. The object's destructor may release weak pointers to
				// itself, such as WeakThis, and that must not delete the controller yet.
				DestroyObject();
				ReleaseWeak();
			}
		}
		void ReleaseWeak()
		{
			if (Add(WeakCount, -1) == 1)
			{
				// For TIntrusiveController this also frees the memory of the object, so a
				// remaining weak pointer keeps that memory allocated after the object is
				// destroyed.
				delete this;
			}
		}

	private:
		static int32 Load(const int32& Count)
		{
			if constexpr (Mode == ESPMode::ThreadSafe)
				return __atomic_load_n(&Count, __ATOMIC_RELAXED);
			else
				return Count;
		}
		// Returns the old value in both modes, so a caller that gets 1 has released the last
		// reference. In the plain branch a count of 1 with a change of -1 becomes 0, and 0 - (-1)
		// gives 1.
		static int32 Add(int32& Count, int32 Change)
		{
			// The thread that destroys the object must see what other threads wrote to it before
			// their releases, hence the acquire and release order.
			if constexpr (Mode == ESPMode::ThreadSafe)
				return __atomic_fetch_add(&Count, Change, __ATOMIC_ACQ_REL);
			else
				return (Count += Change) - Change;
		}

		// Both counts start at 1 on behalf of the pointer that creates the controller, so that
		// pointer must not add a reference.
		int32 SharedCount = 1;
		int32 WeakCount = 1;
	};

	// Keeps the pointer in the type it was created with, so a TSharedPtr to a base class still
	// deletes the object as the derived type.
	template<typename ObjectType, typename DeleterType, ESPMode Mode> class TPointerController final : public TReferenceController<Mode>
	{
	public:
		TPointerController(ObjectType* InObject, DeleterType&& InDeleter)
			: Object(InObject)
			, Deleter(MoveTempIfPossible(InDeleter))
		{}
		void DestroyObject() override { Deleter(Object); }

	private:
		ObjectType* Object;
		DeleterType Deleter;
	};

	/** Holds the object in the same block of memory as its reference counts. */
	template<typename ObjectType, ESPMode Mode> class TIntrusiveController final : public TReferenceController<Mode>
	{
	public:
		// Placement new builds the object, so DestroyObject has to end its life; the controller's
		// own destructor does not touch it.
		template<typename... ArgTypes> explicit TIntrusiveController(ArgTypes&&... Args)
		{
			new (static_cast<void*>(&Storage)) ObjectType(Forward<ArgTypes>(Args)...);
		}
		void DestroyObject() override { Storage.GetTypedPtr()->~ObjectType(); }
		ObjectType* GetObjectPtr() { return Storage.GetTypedPtr(); }

	private:
		TTypeCompatibleBytes<ObjectType> Storage;
	};

	template<typename ObjectType> struct TDeleteObject
	{
		void operator()(ObjectType* Object) const { delete Object; }
	};

	/** MakeShareable returns this type. A shared pointer that is made from it takes over the object. */
	template<typename ObjectType, typename DeleterType> struct TRawPtrProxy
	{
		// This is a plain pointer: if no shared pointer is made from the proxy, nothing deletes
		// the object.
		ObjectType* Object;
		DeleterType Deleter;
	};

	struct FAdopt
	{}; // the caller has already increased the count

	// Chosen for classes that derive from TSharedFromThis. Others fall back to the variadic
	// version, which is the worst match and does nothing.
	template<ESPMode Mode, typename ObjectType, typename OtherType>
	void EnableSharedFromThis(TReferenceController<Mode>* Controller, ObjectType* Object, const TSharedFromThis<OtherType, Mode>* Shareable);
	inline void EnableSharedFromThis(...) {}
}

/** Shares the ownership of an object with other pointers. It may be null. */
template<class ObjectType, ESPMode InMode> class TSharedPtr
{
	using FController = SharedPointerInternals::TReferenceController<InMode>;

public:
	using ElementType = ObjectType;
	static constexpr ESPMode Mode = InMode;

	TSharedPtr(TYPE_OF_NULLPTR = nullptr) {}
	template<typename OtherType>
		requires std::is_convertible_v<OtherType*, ObjectType*>
	explicit TSharedPtr(OtherType* InObject)
		: TSharedPtr(InObject, SharedPointerInternals::TDeleteObject<OtherType>())
	{}
	// InObject must not belong to another controller, since each would destroy it. A null InObject
	// still gets a controller, and its deleter is called with null in the end.
	template<typename OtherType, typename DeleterType>
		requires std::is_convertible_v<OtherType*, ObjectType*>
	TSharedPtr(OtherType* InObject, DeleterType&& InDeleter)
		: Object(InObject)
		, Controller(new SharedPointerInternals::TPointerController<OtherType, std::decay_t<DeleterType>, Mode>(
			  InObject, std::decay_t<DeleterType>(Forward<DeleterType>(InDeleter))))
	{
		SharedPointerInternals::EnableSharedFromThis(Controller, InObject, InObject);
	}
	template<typename OtherType, typename DeleterType>
		requires std::is_convertible_v<OtherType*, ObjectType*>
	TSharedPtr(SharedPointerInternals::TRawPtrProxy<OtherType, DeleterType> Proxy)
		: TSharedPtr(Proxy.Object, MoveTemp(Proxy.Deleter))
	{}
	// Takes over a shared reference without adding one. Pin has raised the count before, and in
	// MakeShared it starts at 1.
	TSharedPtr(ObjectType* InObject, FController* InController, SharedPointerInternals::FAdopt)
		: Object(InObject)
		, Controller(InController)
	{}

	TSharedPtr(const TSharedPtr& Other)
		: Object(Other.Object)
		, Controller(Other.Controller)
	{
		if (Controller)
			Controller->AddShared();
	}
	TSharedPtr(TSharedPtr&& Other)
		: Object(Other.Object)
		, Controller(Other.Controller)
	{
		Other.Forget();
	}
	template<typename OtherType>
		requires std::is_convertible_v<OtherType*, ObjectType*>
	TSharedPtr(const TSharedPtr<OtherType, Mode>& Other)
		: Object(Other.Object)
		, Controller(Other.Controller)
	{
		if (Controller)
			Controller->AddShared();
	}
	template<typename OtherType>
		requires std::is_convertible_v<OtherType*, ObjectType*>
	TSharedPtr(TSharedPtr<OtherType, Mode>&& Other)
		: Object(Other.Object)
		, Controller(Other.Controller)
	{
		Other.Forget();
	}
	template<typename OtherType>
		requires std::is_convertible_v<OtherType*, ObjectType*>
	TSharedPtr(const TSharedRef<OtherType, Mode>& Other)
		: TSharedPtr(Other.Pointer)
	{}
	/** Shares the ownership with Other, but points to another object, such as a member. */
	template<typename OtherType>
	TSharedPtr(const TSharedPtr<OtherType, Mode>& Other, ObjectType* InObject)
		: Object(InObject)
		, Controller(Other.Controller)
	{
		// The count belongs to the controller and not to InObject, so the whole object of Other
		// stays alive while only a member is in use.
		if (Controller)
			Controller->AddShared();
	}
	~TSharedPtr()
	{
		if (Controller)
			Controller->ReleaseShared();
	}

	TSharedPtr& operator=(const TSharedPtr& Other)
	{
		// The temporary adds its reference before the old one is dropped, so assigning a pointer
		// to itself is harmless. It releases the old object after the swap.
		TSharedPtr(Other).SwapWith(*this);
		return *this;
	}
	TSharedPtr& operator=(TSharedPtr&& Other)
	{
		TSharedPtr(MoveTemp(Other)).SwapWith(*this);
		return *this;
	}
	TSharedPtr& operator=(TYPE_OF_NULLPTR)
	{
		Reset();
		return *this;
	}

	ObjectType* Get() const { return Object; }
	bool IsValid() const { return Object != nullptr; }
	explicit operator bool() const { return Object != nullptr; }
	ObjectType* operator->() const
	{
		CheckValid();
		return Object;
	}
	// This is a template so that the class also works for void, where a plain return type of void&
	// would be an error.
	template<typename T = ObjectType> T& operator*() const
	{
		CheckValid();
		return *Object;
	}
	// This pointer is already empty when the old object is released, so a destructor that reaches
	// back to it finds null.
	void Reset() { TSharedPtr().SwapWith(*this); }
	int32 GetSharedReferenceCount() const { return Controller ? Controller->GetSharedCount() : 0; }
	// Weak pointers do not count here, and a null pointer is not unique.
	bool IsUnique() const { return GetSharedReferenceCount() == 1; }
	TSharedRef<ObjectType, Mode> ToSharedRef() const& { return TSharedRef<ObjectType, Mode>(*this); }
	// On a temporary the reference moves into the result and the count stays the same, while the
	// version above adds one. For a null pointer both end in OnNullReference.
	TSharedRef<ObjectType, Mode> ToSharedRef() && { return TSharedRef<ObjectType, Mode>(MoveTemp(*this)); }

	template<typename OtherType> bool operator==(const TSharedPtr<OtherType, Mode>& Other) const { return Get() == Other.Get(); }
	template<typename OtherType> bool operator==(const TSharedRef<OtherType, Mode>& Other) const { return Get() == &Other.Get(); }
	bool operator==(TYPE_OF_NULLPTR) const { return Object == nullptr; }

	friend uint32 GetTypeHash(const TSharedPtr& Pointer) { return PointerHash(Pointer.Get()); }

private:
	template<class, ESPMode> friend class TSharedPtr;
	template<class, ESPMode> friend class TSharedRef;
	template<class, ESPMode> friend class TWeakPtr;

	void CheckValid() const
	{
		if (UNLIKELY(!Object))
			SharedPointerInternals::OnNullReference();
	}
	void Forget()
	{
		Object = nullptr;
		Controller = nullptr;
	}
	void SwapWith(TSharedPtr& Other)
	{
		::Swap(Object, Other.Object);
		::Swap(Controller, Other.Controller);
	}

	ObjectType* Object = nullptr;
	FController* Controller = nullptr;
};

/** Shares the ownership of an object with other references. It is never null. */
template<class ObjectType, ESPMode InMode> class TSharedRef
{
public:
	using ElementType = ObjectType;
	static constexpr ESPMode Mode = InMode;

	template<typename OtherType>
		requires std::is_convertible_v<OtherType*, ObjectType*>
	explicit TSharedRef(OtherType* InObject)
		: Pointer(InObject)
	{
		CheckValid();
	}
	template<typename OtherType, typename DeleterType>
		requires std::is_convertible_v<OtherType*, ObjectType*>
	TSharedRef(OtherType* InObject, DeleterType&& InDeleter)
		: Pointer(InObject, Forward<DeleterType>(InDeleter))
	{
		CheckValid();
	}
	template<typename OtherType, typename DeleterType>
		requires std::is_convertible_v<OtherType*, ObjectType*>
	TSharedRef(SharedPointerInternals::TRawPtrProxy<OtherType, DeleterType> Proxy)
		: Pointer(MoveTemp(Proxy))
	{
		CheckValid();
	}
	template<typename OtherType>
		requires std::is_convertible_v<OtherType*, ObjectType*>
	TSharedRef(const TSharedRef<OtherType, Mode>& Other)
		: Pointer(Other.Pointer)
	{}
	template<typename OtherType>
	TSharedRef(const TSharedRef<OtherType, Mode>& Other, ObjectType* InObject)
		: Pointer(Other.Pointer, InObject)
	{
		CheckValid();
	}
	// Moving is the same as copying, because the source must not become null.
	TSharedRef(const TSharedRef& Other) = default;
	TSharedRef& operator=(const TSharedRef& Other) = default;
	template<typename OtherType, typename DeleterType> TSharedRef& operator=(SharedPointerInternals::TRawPtrProxy<OtherType, DeleterType> Proxy)
	{
		return *this = TSharedRef(MoveTemp(Proxy));
	}

	ObjectType& Get() const { return *Pointer.Object; }
	ObjectType* operator->() const { return Pointer.Object; }
	ObjectType& operator*() const { return *Pointer.Object; }
	int32 GetSharedReferenceCount() const { return Pointer.GetSharedReferenceCount(); }
	bool IsUnique() const { return Pointer.IsUnique(); }
	TSharedPtr<ObjectType, Mode> ToSharedPtr() const { return Pointer; }

	template<typename OtherType> bool operator==(const TSharedRef<OtherType, Mode>& Other) const { return &Get() == &Other.Get(); }

	friend uint32 GetTypeHash(const TSharedRef& Reference) { return PointerHash(&Reference.Get()); }

private:
	template<class, ESPMode> friend class TSharedPtr;
	template<class, ESPMode> friend class TSharedRef;
	template<class, ESPMode> friend class TWeakPtr;

	explicit TSharedRef(const TSharedPtr<ObjectType, Mode>& InPointer)
		: Pointer(InPointer)
	{
		CheckValid();
	}
	explicit TSharedRef(TSharedPtr<ObjectType, Mode>&& InPointer)
		: Pointer(MoveTemp(InPointer))
	{
		CheckValid();
	}
	void CheckValid() const
	{
		if (UNLIKELY(!Pointer.Object))
			SharedPointerInternals::OnNullReference();
	}

	// Its object is not null once a constructor has finished. Get and the operators rely on that
	// and do not check.
	TSharedPtr<ObjectType, Mode> Pointer;
};

/** Points to an object without owning it. */
template<class ObjectType, ESPMode InMode> class TWeakPtr
{
	using FController = SharedPointerInternals::TReferenceController<InMode>;

public:
	using ElementType = ObjectType;
	static constexpr ESPMode Mode = InMode;

	TWeakPtr(TYPE_OF_NULLPTR = nullptr) {}
	template<typename OtherType>
		requires std::is_convertible_v<OtherType*, ObjectType*>
	TWeakPtr(const TSharedPtr<OtherType, Mode>& Other)
		: TWeakPtr(Other.Object, Other.Controller)
	{}
	template<typename OtherType>
		requires std::is_convertible_v<OtherType*, ObjectType*>
	TWeakPtr(const TSharedRef<OtherType, Mode>& Other)
		: TWeakPtr(Other.Pointer.Object, Other.Pointer.Controller)
	{}
	template<typename OtherType>
		requires std::is_convertible_v<OtherType*, ObjectType*>
	TWeakPtr(const TWeakPtr<OtherType, Mode>& Other)
		: TWeakPtr(Other.Object, Other.Controller)
	{}
	TWeakPtr(const TWeakPtr& Other)
		: TWeakPtr(Other.Object, Other.Controller)
	{}
	TWeakPtr(TWeakPtr&& Other)
		: Object(Other.Object)
		, Controller(Other.Controller)
	{
		Other.Object = nullptr;
		Other.Controller = nullptr;
	}
	~TWeakPtr()
	{
		if (Controller)
			Controller->ReleaseWeak();
	}

	TWeakPtr& operator=(TWeakPtr Other)
	{
		::Swap(Object, Other.Object);
		::Swap(Controller, Other.Controller);
		return *this;
	}

	TSharedPtr<ObjectType, Mode> Pin() const
	{
		// AddSharedIfAlive tests and raises the count in one step, so the object cannot be
		// destroyed in between. The FAdopt constructor then takes that reference without counting
		// it again. An empty or expired pointer gives null.
		return Controller && Controller->AddSharedIfAlive() ? TSharedPtr<ObjectType, Mode>(Object, Controller, SharedPointerInternals::FAdopt()) : nullptr;
	}
	// Another thread may release the last shared pointer just after this returns true, so call Pin
	// and test its result before using the object.
	bool IsValid() const { return Controller && Controller->GetSharedCount() > 0; }
	void Reset() { *this = TWeakPtr(); }

	template<typename OtherType> bool operator==(const TWeakPtr<OtherType, Mode>& Other) const { return Pin() == Other.Pin(); }
	template<typename OtherType> bool operator==(const TSharedPtr<OtherType, Mode>& Other) const { return Pin() == Other; }
	template<typename OtherType> bool operator==(const TSharedRef<OtherType, Mode>& Other) const { return Pin() == Other; }
	bool operator==(TYPE_OF_NULLPTR) const { return !IsValid(); }

	/** The hash does not change when the object is destroyed. */
	friend uint32 GetTypeHash(const TWeakPtr& Pointer) { return PointerHash(Pointer.Object); }

private:
	template<class, ESPMode> friend class TWeakPtr;
	template<class, ESPMode> friend class TSharedFromThis;
	template<ESPMode OtherMode, typename A, typename B>
	friend void SharedPointerInternals::EnableSharedFromThis(
		SharedPointerInternals::TReferenceController<OtherMode>*, A*, const TSharedFromThis<B, OtherMode>*);

	TWeakPtr(ObjectType* InObject, FController* InController)
		: Object(InObject)
		, Controller(InController)
	{
		if (Controller)
			Controller->AddWeak();
	}

	ObjectType* Object = nullptr;
	FController* Controller = nullptr;
};

/** The base of objects that can return shared pointers to themselves. The constructor cannot use that yet. */
template<class ObjectType, ESPMode Mode> class TSharedFromThis
{
public:
	// WeakThis is filled when the first shared pointer takes the object. Before that, or once the
	// last one has let go, Pin gives null and ToSharedRef ends in OnNullReference.
	TSharedRef<ObjectType, Mode> AsShared() { return WeakThis.Pin().ToSharedRef(); }
	TSharedRef<const ObjectType, Mode> AsShared() const { return TSharedPtr<const ObjectType, Mode>(WeakThis.Pin()).ToSharedRef(); }

protected:
	template<class OtherType> static TSharedRef<OtherType, Mode> SharedThis(OtherType* ThisPtr) { return StaticCastSharedRef<OtherType>(ThisPtr->AsShared()); }
	template<class OtherType> static TSharedRef<const OtherType, Mode> SharedThis(const OtherType* ThisPtr)
	{
		return StaticCastSharedRef<const OtherType>(ThisPtr->AsShared());
	}

	TSharedFromThis() = default;
	// WeakThis is not copied, because it refers to the controller of the source, and the copy is a
	// separate object that needs its own.
	TSharedFromThis(const TSharedFromThis&) {}
	TSharedFromThis& operator=(const TSharedFromThis&) { return *this; }
	~TSharedFromThis() = default;

private:
	template<ESPMode OtherMode, typename A, typename B>
	friend void SharedPointerInternals::EnableSharedFromThis(
		SharedPointerInternals::TReferenceController<OtherMode>*, A*, const TSharedFromThis<B, OtherMode>*);
	// It has to be weak, since an object that shared the ownership of itself would never be
	// destroyed. It is mutable because EnableSharedFromThis gets a const pointer.
	mutable TWeakPtr<ObjectType, Mode> WeakThis;
};

template<ESPMode Mode, typename ObjectType, typename OtherType>
void SharedPointerInternals::EnableSharedFromThis(TReferenceController<Mode>* Controller, ObjectType* Object, const TSharedFromThis<OtherType, Mode>* Shareable)
{
	// Shareable is null when a shared pointer is made from a null pointer. A WeakThis that is
	// still valid is kept, so the first controller stays in place.
	if (Shareable && !Shareable->WeakThis.IsValid())
	{
		// The const_cast lets a shared pointer to a constant object fill WeakThis too.
		Shareable->WeakThis = TWeakPtr<OtherType, Mode>(static_cast<OtherType*>(const_cast<std::remove_cv_t<ObjectType>*>(Object)), Controller);
	}
}

template<class To, class From, ESPMode Mode> TSharedPtr<To, Mode> StaticCastSharedPtr(const TSharedPtr<From, Mode>& In)
{
	// The result shares the controller of In. A static_cast does not test the type, so the object
	// must really be a To.
	return TSharedPtr<To, Mode>(In, static_cast<To*>(In.Get()));
}
template<class To, class From, ESPMode Mode> TSharedRef<To, Mode> StaticCastSharedRef(const TSharedRef<From, Mode>& In)
{
	return TSharedRef<To, Mode>(In, static_cast<To*>(&In.Get()));
}
template<class To, class From, ESPMode Mode> TSharedRef<To, Mode> ConstCastSharedRef(const TSharedRef<From, Mode>& In)
{
	return TSharedRef<To, Mode>(In, const_cast<To*>(&In.Get()));
}

template<typename ObjectType> auto MakeShareable(ObjectType* InObject)
{
	return SharedPointerInternals::TRawPtrProxy<ObjectType, SharedPointerInternals::TDeleteObject<ObjectType>>{ InObject, {} };
}
template<typename ObjectType, typename DeleterType> auto MakeShareable(ObjectType* InObject, DeleterType&& InDeleter)
{
	return SharedPointerInternals::TRawPtrProxy<ObjectType, std::decay_t<DeleterType>>{ InObject, Forward<DeleterType>(InDeleter) };
}

template<typename ObjectType, ESPMode Mode = ESPMode::ThreadSafe, typename... ArgTypes> TSharedRef<ObjectType, Mode> MakeShared(ArgTypes&&... Args)
{
	auto* Controller = new SharedPointerInternals::TIntrusiveController<ObjectType, Mode>(Forward<ArgTypes>(Args)...);
	SharedPointerInternals::EnableSharedFromThis(
		static_cast<SharedPointerInternals::TReferenceController<Mode>*>(Controller), Controller->GetObjectPtr(), Controller->GetObjectPtr());
	// The shared count is 1 since the controller was created. FAdopt takes that reference and
	// ToSharedRef moves it out of the temporary, so the count is still 1 for the caller.
	return TSharedPtr<ObjectType, Mode>(Controller->GetObjectPtr(), Controller, SharedPointerInternals::FAdopt()).ToSharedRef();
}
