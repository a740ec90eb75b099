/*
 * Implements the engine's callable wrappers: a copyable owner, a move-only owner and a non-owning
 * reference. The two owners share TFunctionStorage, which hides the callable's type behind two
 * function pointers: Call runs it, and Manage clones or deletes it if it lives on the heap. A
 * constructor binds the callable once; later calls go through Invoke, which checks for an empty
 * function first. The reference keeps just an address and a call pointer, so it allocates nothing.
 */
#pragma once

#include "Templates/FunctionFwd.h"
#include "Templates/Invoke.h"

namespace UE::Core::Private
{
	// Must not return, because Invoke goes straight on to use the null Call pointer after it.
	[[noreturn]] CORE_API void OnUnboundFunction();

	template<typename T> inline constexpr bool TIsFunctionObject = false;
	template<typename F> inline constexpr bool TIsFunctionObject<TFunction<F>> = true;
	template<typename F> inline constexpr bool TIsFunctionObject<TUniqueFunction<F>> = true;

	/** Returns whether a callable is empty, such as a null pointer. A function that is made from it is then empty too. */
	template<typename T> FORCEINLINE bool IsCallableBound(const T& Callable)
	{
		// Without this test, a null pointer would be stored like any other callable, and the
		// function would claim to be bound.
		if constexpr (std::is_pointer_v<T> || std::is_member_pointer_v<T>)
			return Callable != nullptr;
		else if constexpr (TIsFunctionObject<T>)
			return bool(Callable);
		else
			return true;
	}

	/**
	 * Holds a callable of any type. Small trivial ones lie inside of the object
	 * and all others on the heap, so that the object can always be moved as bytes.
	 */
	template<bool bCopyable, typename Ret, typename... Params> class TFunctionStorage
	{
	public:
		TFunctionStorage() = default;
		TFunctionStorage(TFunctionStorage&& Other) noexcept { Take(Other); }
		TFunctionStorage(const TFunctionStorage& Other)
			requires bCopyable
		{
			Copy(Other);
		}
		~TFunctionStorage() { Reset(); }
		TFunctionStorage& operator=(TFunctionStorage&& Other) noexcept
		{
			if (this != &Other)
			{
				// The old callable is destroyed last, because it may own the new one.
				TFunctionStorage Old(static_cast<TFunctionStorage&&>(*this));
				Take(Other);
			}
			return *this;
		}
		TFunctionStorage& operator=(const TFunctionStorage& Other)
			requires bCopyable
		{
			// Copies into a temporary and then moves it in, so self-assignment works and the old
			// callable stays intact until the copy is complete.
			return *this = TFunctionStorage(Other);
		}

		// Expects empty storage, since it overwrites Data without a Reset. The constructors of the
		// wrappers ensure this.
		template<typename Callable> void Bind(Callable&& InCallable)
		{
			using FCallable = std::decay_t<Callable>;
			if (!IsCallableBound(InCallable))
			{
				return;
			}
			if constexpr (TIsInline<FCallable>)
			{
				new (static_cast<void*>(&Data)) FCallable(Forward<Callable>(InCallable));
				// The lambda captures nothing, so it converts to a plain function pointer that
				// still knows FCallable. The const_cast lets a mutable lambda change its own state
				// although Invoke is const.
				Call = [](const FData& InData, Params&&... Args) -> Ret
				{ return Run(*reinterpret_cast<FCallable*>(const_cast<uint8*>(InData.Inline)), Forward<Params>(Args)...); };
			}
			else
			{
				Data.Heap = new FCallable(Forward<Callable>(InCallable));
				Call = [](const FData& InData, Params&&... Args) -> Ret { return Run(*static_cast<FCallable*>(InData.Heap), Forward<Params>(Args)...); };
				// Set for heap callables only. A null Manage tells Copy and Reset that the bytes
				// in Data are all there is to handle.
				Manage = [](void* Heap, bool bDelete) -> void*
				{
					if (bDelete)
					{
						delete static_cast<FCallable*>(Heap);
						return nullptr;
					}
					// The test is made at compile time, so a move-only callable is never asked for
					// a copy constructor.
					if constexpr (bCopyable)
						return new FCallable(*static_cast<const FCallable*>(Heap));
					else
						return nullptr;
				};
			}
		}

		FORCEINLINE bool IsBound() const { return Call != nullptr; }
		FORCEINLINE Ret Invoke(Params... Args) const
		{
			if (UNLIKELY(!Call))
			{
				OnUnboundFunction();
			}
			return Call(Data, Forward<Params>(Args)...);
		}
		// Both pointers are cleared before the callable is deleted. If its destructor reaches this
		// object again, it finds an empty function and cannot delete the callable twice.
		void Reset()
		{
			Call = nullptr;
			if (Manage)
			{
				auto OldManage = Manage;
				Manage = nullptr;
				OldManage(Data.Heap, true);
			}
		}

	private:
		// Inline offers 32 bytes: a lambda that captures four 8-byte pointers fits, while one with
		// five needs 40 and goes to the heap.
		union FData
		{
			void* Heap;
			alignas(8) uint8 Inline[32];
		};
		// Trivial copying and destruction are required because Take and Copy duplicate Data as
		// bytes, and Reset runs no destructor for inline callables.
		template<typename T>
		static constexpr bool TIsInline = sizeof(T) <= sizeof(FData) && alignof(T) <= 8
			&& std::is_trivially_copyable_v<T> && std::is_trivially_destructible_v<T>;

		// With a void signature the result is dropped, so a callable that returns a value can be
		// bound too.
		template<typename FCallable> static FORCEINLINE Ret Run(FCallable& Callable, Params&&... Args)
		{
			if constexpr (std::is_void_v<Ret>)
				::Invoke(Callable, Forward<Params>(Args)...);
			else
				return ::Invoke(Callable, Forward<Params>(Args)...);
		}
		// Overwrites this object without freeing anything, so it must be empty. Clearing Other
		// leaves a heap callable with a single owner.
		void Take(TFunctionStorage& Other)
		{
			Data = Other.Data;
			Call = Other.Call;
			Manage = Other.Manage;
			Other.Call = nullptr;
			Other.Manage = nullptr;
		}
		void Copy(const TFunctionStorage& Other)
		{
			Data = Other.Data;
			Call = Other.Call;
			Manage = Other.Manage;
			if (Manage)
			{
				// The bytes copied above hold the other object's heap pointer. It is replaced by a
				// clone, or both objects would delete the same callable.
				Data.Heap = Manage(Other.Data.Heap, false);
			}
		}

		FData Data = {};
		// Arguments arrive as references to the parameters of Invoke, which saves a further copy
		// or move of each.
		Ret (*Call)(const FData&, Params&&...) = nullptr;
		void* (*Manage)(void*, bool) = nullptr;
	};

	// Tests the callable as a non-const lvalue of its decayed type, which is how the storage holds
	// and calls it.
	template<typename Callable, typename Ret, typename... Params>
	concept CCallable = requires(std::decay_t<Callable>& F) { ::Invoke(F, std::declval<Params>()...); }
		&& (std::is_void_v<Ret>
			|| requires(std::decay_t<Callable>& F) { requires std::is_convertible_v<decltype(::Invoke(F, std::declval<Params>()...)), Ret>; });
}

/** Holds a copy of any callable with this signature. */
template<typename Ret, typename... Params> class TFunction<Ret(Params...)>
{
public:
	TFunction(TYPE_OF_NULLPTR = nullptr) {}
	TFunction(const TFunction&) = default;
	TFunction(TFunction&&) = default;
	// Excluding TFunction itself leaves copies and moves to the defaulted constructors; otherwise
	// a non-const TFunction would match this template better and be wrapped inside another one.
	template<typename Callable>
		requires(!std::is_same_v<std::decay_t<Callable>, TFunction> && UE::Core::Private::CCallable<Callable, Ret, Params...>)
	TFunction(Callable&& InCallable)
	{
		Storage.Bind(Forward<Callable>(InCallable));
	}
	TFunction& operator=(const TFunction&) = default;
	TFunction& operator=(TFunction&&) = default;
	TFunction& operator=(TYPE_OF_NULLPTR)
	{
		Storage.Reset();
		return *this;
	}

	Ret operator()(Params... Args) const { return Storage.Invoke(Forward<Params>(Args)...); }
	explicit operator bool() const { return Storage.IsBound(); }
	bool IsSet() const { return Storage.IsBound(); }
	void Reset() { Storage.Reset(); }
	bool operator==(TYPE_OF_NULLPTR) const { return !Storage.IsBound(); }

private:
	UE::Core::Private::TFunctionStorage<true, Ret, Params...> Storage;
};

/** Is like TFunction, but the callable may be one that can only be moved. */
template<typename Ret, typename... Params> class TUniqueFunction<Ret(Params...)>
{
public:
	TUniqueFunction(TYPE_OF_NULLPTR = nullptr) {}
	TUniqueFunction(TUniqueFunction&&) = default;
	template<typename Callable>
		requires(!std::is_same_v<std::decay_t<Callable>, TUniqueFunction> && UE::Core::Private::CCallable<Callable, Ret, Params...>)
	TUniqueFunction(Callable&& InCallable)
	{
		// An empty TFunction with a matching signature can be passed here as well, and Bind then
		// leaves this function empty.
		Storage.Bind(Forward<Callable>(InCallable));
	}
	TUniqueFunction& operator=(TUniqueFunction&&) = default;
	TUniqueFunction& operator=(TYPE_OF_NULLPTR)
	{
		Storage.Reset();
		return *this;
	}

	Ret operator()(Params... Args) const { return Storage.Invoke(Forward<Params>(Args)...); }
	explicit operator bool() const { return Storage.IsBound(); }
	bool IsSet() const { return Storage.IsBound(); }
	void Reset() { Storage.Reset(); }
	bool operator==(TYPE_OF_NULLPTR) const { return !Storage.IsBound(); }

private:
	UE::Core::Private::TFunctionStorage<false, Ret, Params...> Storage;
};

/** Refers to a callable without owning it. For parameters only, because the callable must outlive it. */
template<typename Ret, typename... Params> class TFunctionRef<Ret(Params...)>
{
public:
	template<typename Callable>
		requires(!std::is_same_v<std::decay_t<Callable>, TFunctionRef> && UE::Core::Private::CCallable<Callable, Ret, Params...>)
	TFunctionRef(Callable&& InCallable)
	{
		using FCallable = std::remove_reference_t<Callable>;
		// A function is not an object, so its address needs reinterpret_cast to pass through
		// void*. A function pointer variable takes the other branch, where the address of the
		// variable itself is kept.
		if constexpr (std::is_function_v<FCallable>)
		{
			Target = reinterpret_cast<void*>(&InCallable);
			Call = [](void* InTarget, Params&&... Args) -> Ret { return reinterpret_cast<FCallable*>(InTarget)(Forward<Params>(Args)...); };
		}
		else
		{
			// The const is removed only for storage. FCallable still includes it, so the cast in
			// the lambda restores it and a const callable is called as const.
			Target = const_cast<void*>(static_cast<const void*>(&InCallable));
			Call = [](void* InTarget, Params&&... Args) -> Ret
			{
				if constexpr (std::is_void_v<Ret>)
					::Invoke(*static_cast<FCallable*>(InTarget), Forward<Params>(Args)...);
				else
					return ::Invoke(*static_cast<FCallable*>(InTarget), Forward<Params>(Args)...);
			};
		}
	}

	// Needs no check for null, because there is no default constructor and the binding one sets
	// both pointers.
	Ret operator()(Params... Args) const { return Call(Target, Forward<Params>(Args)...); }

private:
	void* Target = nullptr;
	Ret (*Call)(void*, Params&&...) = nullptr;
};
