/*
 * Wraps functions in values that can be stored, copied and called later, one function per
 * TDelegate or a list of them per TMulticastDelegate. A Create function packs an owner, a functor
 * and extra arguments into a reference-counted instance, which copies of the delegate share
 * together with its handle. A call locks the owner first, so a binding whose tracked object has
 * gone is noticed and not run. The multicast delegate stores its bindings in the order in which
 * they came and walks them backwards. While a broadcast runs over that list, unbound entries are
 * only marked, and the outermost broadcast takes them out.
 */
#pragma once

#include "Containers/Array.h"
#include "Delegates/DelegateInstances.h"

// A tag that selects a delegate without a lock. Threads that share such a delegate must be kept
// apart by the caller.
struct FDefaultDelegateUserPolicy
{};
/** Lets any thread bind and broadcast a multicast delegate. */
struct FDefaultTSDelegateUserPolicy
{};

// There is no general definition, only the specialization for function signatures below. For a
// TDelegate the policy does nothing but make a different type.
template<typename Signature, typename UserPolicy = FDefaultDelegateUserPolicy> class TDelegate;
// A signature with a result has no definition, because a broadcast calls many functions and
// returns nothing.
template<typename Signature, typename UserPolicy = FDefaultDelegateUserPolicy> class TMulticastDelegate;

/** A delegate that calls one function. */
template<typename Ret, typename... Params, typename UserPolicy> class TDelegate<Ret(Params...), UserPolicy>
{
	using FInstance = UE::Core::Private::TDelegateInstance<Ret, Params...>;
	// type_identity_t keeps the compiler from deducing UserClass and the payload types from the
	// function. They come from the object and the extra arguments, and the function is then
	// converted to match.
	template<typename UserClass, typename... VarTypes>
	using TMethod = std::type_identity_t<UE::Core::Private::TDelegateMethod<UserClass, Ret, Params..., std::decay_t<VarTypes>...>>;
	// The payload follows the parameters and is decayed. If a void(float) delegate gets an int32
	// variable as payload, VarTypes is deduced as a reference, but the function still has to be a
	// void(float, int32).
	template<typename... VarTypes> using TFreeFunction = std::type_identity_t<Ret (*)(Params..., std::decay_t<VarTypes>...)>;

public:
	using RetValType = Ret;
	using TFuncType = Ret(Params...);

	// Not explicit, so nullptr can be assigned or passed where an unbound delegate is wanted.
	TDelegate(TYPE_OF_NULLPTR = nullptr) {}
	TDelegate(const TDelegate& Other)
		: Instance(Other.Instance)
	{
		// Both delegates now point to one instance, so they have the same handle and share the
		// state of the functor.
		if (Instance)
			Instance->AddReference();
	}
	TDelegate(TDelegate&& Other) noexcept
		: Instance(Other.Instance)
	{
		// The reference moves along with the pointer. Without this line both destructors would
		// release it.
		Other.Instance = nullptr;
	}
	~TDelegate()
	{
		if (Instance)
			Instance->Release();
	}
	TDelegate& operator=(TDelegate Other) noexcept
	{
		// Other is already a copy of the right side, so assigning a delegate to itself works. It
		// leaves with the old instance and releases it after this delegate has its new value, so a
		// destructor that looks at this delegate finds the new binding.
		Swap(Instance, Other.Instance);
		return *this;
	}

	template<typename... VarTypes> static TDelegate CreateStatic(TFreeFunction<VarTypes...> InFunc, VarTypes&&... Vars)
	{
		return Make<false>(UE::Core::Private::FUnboundOwner(), InFunc, Forward<VarTypes>(Vars)...);
	}
	template<typename FunctorType, typename... VarTypes> static TDelegate CreateLambda(FunctorType&& InFunctor, VarTypes&&... Vars)
	{
		// The functor is stored in the instance, but whatever it captures by reference must live
		// as long as the binding.
		return Make<false>(UE::Core::Private::FUnboundOwner(), Forward<FunctorType>(InFunctor), Forward<VarTypes>(Vars)...);
	}
	/** Binds a lambda to an object. It is not called any more once the object is destroyed. */
	template<typename UserClass, typename FunctorType, typename... VarTypes>
	static TDelegate CreateWeakLambda(UserClass* InUserObject, FunctorType&& InFunctor, VarTypes&&... Vars)
	{
		// The object is only watched and not passed to the lambda, hence false.
		return Make<false>(UE::Core::Private::TObjectOwner<UserClass>(InUserObject), Forward<FunctorType>(InFunctor), Forward<VarTypes>(Vars)...);
	}
	/** Binds a function of an object that is not tracked. The caller must unbind it before the object is destroyed. */
	template<typename UserClass, typename... VarTypes>
	static TDelegate CreateRaw(UserClass* InUserObject, TMethod<UserClass, VarTypes...> InFunc, VarTypes&&... Vars)
	{
		// With true the object becomes the first argument of the functor, and TDelegateMethod
		// calls the method on it.
		return Make<true>(UE::Core::Private::TRawOwner<UserClass>{ InUserObject }, InFunc, Forward<VarTypes>(Vars)...);
	}
	template<typename UserClass, ESPMode Mode, typename... VarTypes>
	static TDelegate CreateSP(const TSharedRef<UserClass, Mode>& InUserObject, TMethod<UserClass, VarTypes...> InFunc, VarTypes&&... Vars)
	{
		// The binding does not keep the object alive, because its owner holds a weak pointer. The
		// address is stored beside it, since the weak pointer cannot give it any more after the
		// object's death, and RemoveAll still needs it.
		return Make<true>(UE::Core::Private::TSharedOwner<UserClass, Mode>{ InUserObject, &InUserObject.Get() }, InFunc, Forward<VarTypes>(Vars)...);
	}
	template<typename UserClass, typename... VarTypes>
	static TDelegate CreateSP(UserClass* InUserObject, TMethod<UserClass, VarTypes...> InFunc, VarTypes&&... Vars)
	{
		// AsShared needs an object that a shared reference already owns, so this does not work in
		// the constructor of that object.
		return CreateSP(StaticCastSharedRef<UserClass>(InUserObject->AsShared()), InFunc, Forward<VarTypes>(Vars)...);
	}
	template<typename UserClass, typename FunctorType, typename... VarTypes>
	static TDelegate CreateSPLambda(UserClass* InUserObject, FunctorType&& InFunctor, VarTypes&&... Vars)
	{
		auto Shared = StaticCastSharedRef<UserClass>(InUserObject->AsShared());
		// The mode is taken from the shared reference, so that the weak pointer counts in the same
		// way as the pointers that own the object.
		return Make<false>(UE::Core::Private::TSharedOwner<UserClass, decltype(Shared)::Mode>{ Shared, InUserObject }, Forward<FunctorType>(InFunctor),
			Forward<VarTypes>(Vars)...);
	}
	template<typename UserClass, ESPMode Mode, typename... VarTypes>
	static TDelegate CreateThreadSafeSP(const TSharedRef<UserClass, Mode>& InUserObject, TMethod<UserClass, VarTypes...> InFunc, VarTypes&&... Vars)
	{
		// The same as CreateSP, because Mode decides how references are counted, not the name of
		// this function.
		return CreateSP(InUserObject, InFunc, Forward<VarTypes>(Vars)...);
	}
	template<typename UserClass, typename... VarTypes>
	static TDelegate CreateThreadSafeSP(UserClass* InUserObject, TMethod<UserClass, VarTypes...> InFunc, VarTypes&&... Vars)
	{
		return CreateSP(InUserObject, InFunc, Forward<VarTypes>(Vars)...);
	}
	template<typename UserClass, typename... VarTypes>
	static TDelegate CreateUObject(UserClass* InUserObject, TMethod<UserClass, VarTypes...> InFunc, VarTypes&&... Vars)
	{
		return Make<true>(UE::Core::Private::TObjectOwner<UserClass>(InUserObject), InFunc, Forward<VarTypes>(Vars)...);
	}
	template<typename UserClass, typename... VarTypes>
	static TDelegate CreateUObject(const TObjectPtr<UserClass>& InUserObject, TMethod<UserClass, VarTypes...> InFunc, VarTypes&&... Vars)
	{
		return CreateUObject(InUserObject.Get(), InFunc, Forward<VarTypes>(Vars)...);
	}
	/** Binds a reflected function by its name. */
	template<typename UserClass, typename NameType, typename... VarTypes>
	static TDelegate CreateUFunction(UserClass* InUserObject, const NameType& InFunctionName, VarTypes&&... Vars)
	{
		using FCall = UE::Core::Private::TReflectedCall<UserClass, Ret, Params..., std::decay_t<VarTypes>...>;
		// Only the name is stored. It is looked up in the object at each call, so a wrong name
		// shows when the delegate is called and not here.
		return Make<true>(UE::Core::Private::TObjectOwner<UserClass>(InUserObject), FCall{ InFunctionName }, Forward<VarTypes>(Vars)...);
	}

	// Like the other Bind functions, it builds a new delegate and assigns it. The earlier binding
	// is released, and GetHandle returns another handle from then on.
	template<typename... VarTypes> void BindStatic(TFreeFunction<VarTypes...> InFunc, VarTypes&&... Vars)
	{
		*this = CreateStatic(InFunc, Forward<VarTypes>(Vars)...);
	}
	template<typename FunctorType, typename... VarTypes> void BindLambda(FunctorType&& InFunctor, VarTypes&&... Vars)
	{
		*this = CreateLambda(Forward<FunctorType>(InFunctor), Forward<VarTypes>(Vars)...);
	}
	template<typename UserClass, typename FunctorType, typename... VarTypes>
	void BindWeakLambda(UserClass* InUserObject, FunctorType&& InFunctor, VarTypes&&... Vars)
	{
		*this = CreateWeakLambda(InUserObject, Forward<FunctorType>(InFunctor), Forward<VarTypes>(Vars)...);
	}
	template<typename UserClass, typename FunctorType, typename... VarTypes>
	void BindSPLambda(UserClass* InUserObject, FunctorType&& InFunctor, VarTypes&&... Vars)
	{
		*this = CreateSPLambda(InUserObject, Forward<FunctorType>(InFunctor), Forward<VarTypes>(Vars)...);
	}
	template<typename UserClass, typename... VarTypes> void BindRaw(UserClass* InUserObject, TMethod<UserClass, VarTypes...> InFunc, VarTypes&&... Vars)
	{
		*this = CreateRaw(InUserObject, InFunc, Forward<VarTypes>(Vars)...);
	}
	template<typename UserClass, ESPMode Mode, typename... VarTypes>
	void BindSP(const TSharedRef<UserClass, Mode>& InUserObject, TMethod<UserClass, VarTypes...> InFunc, VarTypes&&... Vars)
	{
		*this = CreateSP(InUserObject, InFunc, Forward<VarTypes>(Vars)...);
	}
	template<typename UserClass, typename... VarTypes> void BindSP(UserClass* InUserObject, TMethod<UserClass, VarTypes...> InFunc, VarTypes&&... Vars)
	{
		*this = CreateSP(InUserObject, InFunc, Forward<VarTypes>(Vars)...);
	}
	template<typename UserClass, ESPMode Mode, typename... VarTypes>
	void BindThreadSafeSP(const TSharedRef<UserClass, Mode>& InUserObject, TMethod<UserClass, VarTypes...> InFunc, VarTypes&&... Vars)
	{
		*this = CreateSP(InUserObject, InFunc, Forward<VarTypes>(Vars)...);
	}
	template<typename UserClass, typename... VarTypes>
	void BindThreadSafeSP(UserClass* InUserObject, TMethod<UserClass, VarTypes...> InFunc, VarTypes&&... Vars)
	{
		*this = CreateSP(InUserObject, InFunc, Forward<VarTypes>(Vars)...);
	}
	template<typename UserClass, typename... VarTypes> void BindUObject(UserClass* InUserObject, TMethod<UserClass, VarTypes...> InFunc, VarTypes&&... Vars)
	{
		*this = CreateUObject(InUserObject, InFunc, Forward<VarTypes>(Vars)...);
	}
	template<typename UserClass, typename... VarTypes>
	void BindUObject(const TObjectPtr<UserClass>& InUserObject, TMethod<UserClass, VarTypes...> InFunc, VarTypes&&... Vars)
	{
		*this = CreateUObject(InUserObject.Get(), InFunc, Forward<VarTypes>(Vars)...);
	}
	template<typename UserClass, typename NameType, typename... VarTypes>
	void BindUFunction(UserClass* InUserObject, const NameType& InFunctionName, VarTypes&&... Vars)
	{
		*this = CreateUFunction(InUserObject, InFunctionName, Forward<VarTypes>(Vars)...);
	}

	// Also false when a tracked object has been destroyed, although Instance is still set. A raw
	// binding cannot notice that.
	bool IsBound() const { return Instance && Instance->IsSafeToExecute(); }
	void Unbind() { *this = TDelegate(); }
	/** Calls the function. A delegate without one ends the process. The function may bind and unbind this delegate. */
	Ret Execute(Params... Args) const
	{
		if (UNLIKELY(!Instance))
		{
			UE::Core::Private::OnUnboundFunction();
		}
		// The function may bind or unbind this delegate, which drops the reference in Instance.
		// The copy keeps the functor and its payload alive until the call is over.
		const TDelegate Keep(*this);
		return Keep.Instance->Execute(Forward<Params>(Args)...);
	}
	// Restricted to functions without a result, because a skipped call would have no value to
	// return. True means that the function was called.
	bool ExecuteIfBound(Params... Args) const
		requires std::is_void_v<Ret>
	{
		if (!Instance)
		{
			return false;
		}
		const TDelegate Keep(*this);
		return Keep.Instance->ExecuteIfSafe(Forward<Params>(Args)...);
	}
	// An unbound delegate gives an invalid handle, by which TMulticastDelegate::Add recognizes it.
	FDelegateHandle GetHandle() const { return Instance ? Instance->GetHandle() : FDelegateHandle(); }
	UObject* GetUObject() const { return Instance ? Instance->GetUObject() : nullptr; }
	// Static functions and plain lambdas report null as their object, so without the test of
	// InUserObject they would all match null.
	bool IsBoundToObject(const void* InUserObject) const { return Instance && InUserObject && Instance->GetBoundObject() == InUserObject; }

private:
	// Broadcast calls through Instance directly, without the additional reference that
	// ExecuteIfBound takes.
	template<typename, typename> friend class TMulticastDelegate;

	template<bool bPassOwner, typename OwnerType, typename FunctorType, typename... VarTypes>
	static TDelegate Make(OwnerType&& Owner, FunctorType&& Functor, VarTypes&&... Vars)
	{
		TDelegate Result;
		// A new instance starts with one reference, which Result takes over, so AddReference is
		// not called here.
		Result.Instance = new UE::Core::Private::TBoundDelegateInstance<Ret(Params...), bPassOwner, std::decay_t<OwnerType>, std::decay_t<FunctorType>,
			std::decay_t<VarTypes>...>(MoveTempIfPossible(Owner), Forward<FunctorType>(Functor), Forward<VarTypes>(Vars)...);
		return Result;
	}

	const FInstance* Instance = nullptr;
};

/**
 * A delegate that calls any number of functions, the newest binding first. They may bind, unbind and broadcast during a
 * call. A function that is bound during a broadcast is not called by it, and neither is one that is unbound before its turn.
 */
template<typename... Params, typename UserPolicy> class TMulticastDelegate<void(Params...), UserPolicy>
{
	template<typename UserClass, typename... VarTypes>
	using TMethod = std::type_identity_t<UE::Core::Private::TDelegateMethod<UserClass, void, Params..., std::decay_t<VarTypes>...>>;
	template<typename... VarTypes> using TFreeFunction = std::type_identity_t<void (*)(Params..., std::decay_t<VarTypes>...)>;
	static constexpr bool bThreadSafe = std::is_same_v<UserPolicy, FDefaultTSDelegateUserPolicy>;

public:
	using FDelegate = TDelegate<void(Params...)>;
	using RegistrationType = TMulticastDelegate;

	TMulticastDelegate() = default;
	TMulticastDelegate(const TMulticastDelegate& Other) { CopyFrom(Other); }
	TMulticastDelegate(TMulticastDelegate&& Other)
	{
		// Copying and then clearing changes each list under its own lock. The handles given out by
		// Other also work for the new delegate.
		CopyFrom(Other);
		Other.Clear();
	}
	TMulticastDelegate& operator=(const TMulticastDelegate& Other)
	{
		// Clearing first would leave nothing to copy if both sides were the same. Temporaries come
		// here too, as there is no move assignment.
		if (this != &Other)
		{
			Clear();
			CopyFrom(Other);
		}
		return *this;
	}

	FDelegateHandle Add(FDelegate InNewDelegate)
	{
		// Read before the delegate is moved away. An unbound delegate is not added, so every entry
		// has an instance, and Broadcast need not test for null.
		const FDelegateHandle Handle = InNewDelegate.GetHandle();
		if (Handle.IsValid())
		{
			TArray<FEntry> Dead; // declared first, so that it is destroyed when the list is in order again: a destructor may use this delegate
			FGuard Guard(*this);
			// Bindings of destroyed objects stay in the list until an addition clears them out
			// here. This must not happen during a broadcast, whose index would then point to
			// another entry.
			if (NumBroadcasts == 0 && Entries.Num() >= CompactAt)
			{
				// The copies in Dead hold references, so RemoveAll does not yet run the
				// destructors of the bindings.
				Dead = Entries.FilterByPredicate([](const FEntry& Entry) { return !Entry.Delegate.IsBound(); });
				Entries.RemoveAll([](const FEntry& Entry) { return !Entry.Delegate.IsBound(); });
				// The next search waits until the list has doubled. With 3 entries left the limit
				// becomes 6, and with 1 it stays at 4, so the cost is spread over many additions.
				CompactAt = Entries.Num() * 2 < 4 ? 4 : Entries.Num() * 2;
			}
			Entries.Emplace(MoveTemp(InNewDelegate));
		}
		return Handle;
	}
	// The handle is what Remove needs to take out this one binding. Static functions and plain
	// lambdas have no object by which RemoveAll could find them.
	template<typename... VarTypes> FDelegateHandle AddStatic(TFreeFunction<VarTypes...> InFunc, VarTypes&&... Vars)
	{
		return Add(FDelegate::CreateStatic(InFunc, Forward<VarTypes>(Vars)...));
	}
	template<typename FunctorType, typename... VarTypes> FDelegateHandle AddLambda(FunctorType&& InFunctor, VarTypes&&... Vars)
	{
		return Add(FDelegate::CreateLambda(Forward<FunctorType>(InFunctor), Forward<VarTypes>(Vars)...));
	}
	template<typename UserClass, typename FunctorType, typename... VarTypes>
	FDelegateHandle AddWeakLambda(UserClass* InUserObject, FunctorType&& InFunctor, VarTypes&&... Vars)
	{
		return Add(FDelegate::CreateWeakLambda(InUserObject, Forward<FunctorType>(InFunctor), Forward<VarTypes>(Vars)...));
	}
	template<typename UserClass, typename FunctorType, typename... VarTypes>
	FDelegateHandle AddSPLambda(UserClass* InUserObject, FunctorType&& InFunctor, VarTypes&&... Vars)
	{
		return Add(FDelegate::CreateSPLambda(InUserObject, Forward<FunctorType>(InFunctor), Forward<VarTypes>(Vars)...));
	}
	template<typename UserClass, typename... VarTypes>
	FDelegateHandle AddRaw(UserClass* InUserObject, TMethod<UserClass, VarTypes...> InFunc, VarTypes&&... Vars)
	{
		return Add(FDelegate::CreateRaw(InUserObject, InFunc, Forward<VarTypes>(Vars)...));
	}
	template<typename UserClass, ESPMode Mode, typename... VarTypes>
	FDelegateHandle AddSP(const TSharedRef<UserClass, Mode>& InUserObject, TMethod<UserClass, VarTypes...> InFunc, VarTypes&&... Vars)
	{
		return Add(FDelegate::CreateSP(InUserObject, InFunc, Forward<VarTypes>(Vars)...));
	}
	template<typename UserClass, typename... VarTypes>
	FDelegateHandle AddSP(UserClass* InUserObject, TMethod<UserClass, VarTypes...> InFunc, VarTypes&&... Vars)
	{
		return Add(FDelegate::CreateSP(InUserObject, InFunc, Forward<VarTypes>(Vars)...));
	}
	template<typename UserClass, ESPMode Mode, typename... VarTypes>
	FDelegateHandle AddThreadSafeSP(const TSharedRef<UserClass, Mode>& InUserObject, TMethod<UserClass, VarTypes...> InFunc, VarTypes&&... Vars)
	{
		return Add(FDelegate::CreateSP(InUserObject, InFunc, Forward<VarTypes>(Vars)...));
	}
	template<typename UserClass, typename... VarTypes>
	FDelegateHandle AddThreadSafeSP(UserClass* InUserObject, TMethod<UserClass, VarTypes...> InFunc, VarTypes&&... Vars)
	{
		return Add(FDelegate::CreateSP(InUserObject, InFunc, Forward<VarTypes>(Vars)...));
	}
	template<typename UserClass, typename... VarTypes>
	FDelegateHandle AddUObject(UserClass* InUserObject, TMethod<UserClass, VarTypes...> InFunc, VarTypes&&... Vars)
	{
		return Add(FDelegate::CreateUObject(InUserObject, InFunc, Forward<VarTypes>(Vars)...));
	}
	template<typename UserClass, typename... VarTypes>
	FDelegateHandle AddUObject(const TObjectPtr<UserClass>& InUserObject, TMethod<UserClass, VarTypes...> InFunc, VarTypes&&... Vars)
	{
		return Add(FDelegate::CreateUObject(InUserObject.Get(), InFunc, Forward<VarTypes>(Vars)...));
	}
	template<typename UserClass, typename NameType, typename... VarTypes>
	FDelegateHandle AddUFunction(UserClass* InUserObject, const NameType& InFunctionName, VarTypes&&... Vars)
	{
		return Add(FDelegate::CreateUFunction(InUserObject, InFunctionName, Forward<VarTypes>(Vars)...));
	}

	bool Remove(FDelegateHandle InHandle)
	{
		// Copies of a delegate share their handle, so it may be in the list twice. One call
		// removes the older of the two.
		return InHandle.IsValid() && RemoveWhere([InHandle](const FDelegate& Delegate) { return Delegate.GetHandle() == InHandle; }, true) > 0;
	}
	int32 RemoveAll(const void* InUserObject)
	{
		// Compares stored addresses, so it also finds the bindings of an object that is already
		// destroyed. Null matches nothing and gives 0.
		return RemoveWhere([InUserObject](const FDelegate& Delegate) { return Delegate.IsBoundToObject(InUserObject); }, false);
	}
	void Clear()
	{
		RemoveWhere([](const FDelegate&) { return true; }, false);
	}

	bool IsBound() const
	{
		return Contains([](const FDelegate& Delegate) { return Delegate.IsBound(); });
	}
	bool IsBoundToObject(const void* InUserObject) const
	{
		return Contains([InUserObject](const FDelegate& Delegate) { return Delegate.IsBoundToObject(InUserObject); });
	}

	void Broadcast(Params... Args) const
	{
		if constexpr (bThreadSafe)
		{
			// The list may change during the broadcast, so it runs over a copy.
			TArray<FEntry> Copy;
			{
				// Held for the copy only. One thread cannot take this lock twice, so a function
				// that binds or unbinds would wait forever if it were called under it.
				FGuard Guard(*this);
				Copy = Entries;
			}
			for (int32 Index = Copy.Num() - 1; Index >= 0; --Index)
			{
				// A value parameter is copied for each function, because moving it would leave
				// nothing for the next one. A reference parameter shows each function what the
				// earlier ones wrote.
				Copy[Index].Delegate.ExecuteIfBound(static_cast<Params>(Args)...);
			}
		}
		else if (const int32 Num = Entries.Num())
		{
			// While this is above zero, Add does not compact and RemoveWhere only marks, so no
			// entry changes its index. It is a count because broadcasts may nest.
			__atomic_fetch_add(&NumBroadcasts, 1, __ATOMIC_RELAXED);
			// With 3 entries it visits 2, 1 and 0. A function that is bound meanwhile lands at 3
			// and is not reached.
			for (int32 Index = Num - 1; Index >= 0; --Index)
			{
				// The address of the data is read anew in each round, because a function may bind
				// another one and make the array move.
				const FEntry& Entry = Entries.GetData()[Index];
				if (!Entry.bRemoved)
				{
					Entry.Delegate.Instance->ExecuteIfSafe(static_cast<Params>(Args)...);
				}
			}
			// The subtraction returns the earlier value, so 1 means the outermost broadcast. One
			// that was started by a bound function sees 2 and leaves the marked entries alone.
			if (__atomic_fetch_sub(&NumBroadcasts, 1, __ATOMIC_ACQ_REL) == 1 && bHasRemoved)
			{
				bHasRemoved = false;
				// The entries are destroyed outside of the list, because their destructors may bind and unbind again.
				TArray<FEntry> Removed = Entries.FilterByPredicate([](const FEntry& Entry) { return Entry.bRemoved; });
				Entries.RemoveAll([](const FEntry& Entry) { return Entry.bRemoved; });
			}
		}
	}

	// Counts the list itself, without the instances, which are allocated separately.
	SIZE_T GetAllocatedSize() const { return Entries.GetAllocatedSize(); }

private:
	struct FEntry
	{
		explicit FEntry(FDelegate&& InDelegate)
			: Delegate(MoveTemp(InDelegate))
		{}
		FDelegate Delegate;
		bool bRemoved = false; // set during a broadcast, which removes the entry when it ends
	};

	/** Locks out other threads if the delegate is made for several threads. */
	struct FGuard : private FNoncopyable
	{
		explicit FGuard(const TMulticastDelegate& InOwner)
			: Owner(InOwner)
		{
			if constexpr (bThreadSafe)
			{
				// Acquire here and release in the destructor let the next holder see what the last
				// one changed. The lock is not reentrant.
				while (__atomic_exchange_n(&Owner.bLocked, true, __ATOMIC_ACQUIRE))
					__builtin_ia32_pause();
			}
		}
		~FGuard()
		{
			if constexpr (bThreadSafe)
				__atomic_store_n(&Owner.bLocked, false, __ATOMIC_RELEASE);
		}
		const TMulticastDelegate& Owner;
	};

	void CopyFrom(const TMulticastDelegate& Other)
	{
		TArray<FEntry> Copy;
		{
			// The two locks are held one after the other and never together, so two delegates that
			// copy from each other cannot block each other.
			FGuard Guard(Other);
			Copy = Other.Entries.FilterByPredicate([](const FEntry& Entry) { return !Entry.bRemoved; });
		}
		FGuard Guard(*this);
		Entries.Append(MoveTemp(Copy));
	}
	// The predicate runs under the lock, so it must not use this delegate.
	template<typename Predicate> bool Contains(Predicate Pred) const
	{
		FGuard Guard(*this);
		return Entries.ContainsByPredicate([&Pred](const FEntry& Entry) { return !Entry.bRemoved && Pred(Entry.Delegate); });
	}
	// With bOne it stops at the first match. Marked entries are skipped, so none is counted twice.
	template<typename Predicate> int32 RemoveWhere(Predicate Pred, bool bOne)
	{
		// The removed bindings are destroyed last, when the list is in order again, because a destructor may use this delegate.
		TArray<FDelegate> Removed;
		int32 NumRemoved = 0;
		FGuard Guard(*this);
		for (int32 Index = 0; Index < Entries.Num() && !(bOne && NumRemoved);)
		{
			FEntry& Entry = Entries[Index];
			if (Entry.bRemoved || !Pred(Entry.Delegate))
			{
				++Index;
				continue;
			}
			++NumRemoved;
			if (NumBroadcasts > 0)
			{
				// The function that runs right now may be the one that is unbound, so its instance
				// has to stay in the list.
				Entry.bRemoved = bHasRemoved = true;
				++Index;
			}
			else
			{
				Removed.Add(MoveTemp(Entry.Delegate));
				// The later entries move down and keep their order, so Index already points to the
				// next one.
				Entries.RemoveAt(Index, 1, false);
			}
		}
		return NumRemoved;
	}

	// The oldest binding comes first. Mutable, because Broadcast is const and still takes out
	// marked entries.
	mutable TArray<FEntry> Entries;
	// The number of entries at which Add next looks for bindings of destroyed objects.
	int32 CompactAt = 4;
	mutable int32 NumBroadcasts = 0;
	// Saves the end of a broadcast a search through the list when nothing was unbound.
	mutable bool bHasRemoved = false;
	mutable bool bLocked = false;
};
