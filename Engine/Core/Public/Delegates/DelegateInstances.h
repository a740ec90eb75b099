/*
 * Holds what a delegate has bound: an owner that knows whether the object still lives, a functor,
 * and a payload of extra arguments. TDelegate sees only the abstract TDelegateInstance, while
 * TBoundDelegateInstance joins the three parts. Each call locks the owner, then passes the object
 * if wanted, the arguments and the payload to the functor. For methods the functor is a
 * TDelegateMethod, and for reflected functions a TReflectedCall, which lays out the arguments in
 * memory for ProcessEvent.
 */
#pragma once

#include "Delegates/IDelegateInstance.h"
#include "Templates/Invoke.h"
#include "Templates/SharedPointer.h"
#include "Templates/Tuple.h"

// Declarations are enough here, because the templates below use FName and FWeakObjectPtr through
// TDependentType, which puts off the need for the full type until they are instantiated.
class UObject;
class FName;
struct FWeakObjectPtr;
template<typename T> struct TObjectPtr;

namespace UE::Core::Private
{
	[[noreturn]] CORE_API void OnUnboundFunction();

	/** A function that is bound to a delegate. Copies of the delegate share it, and it stays alive while it is called. */
	template<typename Ret, typename... Params> class TDelegateInstance : private FNoncopyable
	{
	public:
		virtual bool IsSafeToExecute() const = 0;
		virtual Ret Execute(Params&&... Args) const = 0;
		/** Calls the function. Returns false if the bound object has been destroyed. Only for functions without a result. */
		virtual bool ExecuteIfSafe(Params&&... Args) const = 0;
		/** Returns the bound object, which identifies the binding even after the object has been destroyed. */
		virtual const void* GetBoundObject() const = 0;
		virtual UObject* GetUObject() const = 0;

		FDelegateHandle GetHandle() const { return Handle; }
		void AddReference() const { __atomic_fetch_add(&NumReferences, 1, __ATOMIC_RELAXED); }
		void Release() const
		{
			// The earlier value 1 means that this was the last reference. The acquire and release
			// order makes the work of other threads on the instance visible before it is deleted.
			if (__atomic_fetch_sub(&NumReferences, 1, __ATOMIC_ACQ_REL) == 1)
				delete this;
		}

	protected:
		virtual ~TDelegateInstance() = default;

	private:
		// Made once per instance, so it stays the same for all copies of a delegate.
		const FDelegateHandle Handle{ FDelegateHandle::GenerateNewHandle };
		mutable int32 NumReferences = 1;
	};

	// These types hold the bound object. Lock returns something that is true while the object is alive, and that keeps it alive.

	struct FUnboundOwner
	{
		bool Lock() const { return true; }
		const void* GetIdentity() const { return nullptr; }
		UObject* GetUObject() const { return nullptr; }
	};

	template<typename UserClass> struct TRawOwner
	{
		// Nothing tells when the object dies. Only a null pointer counts as unbound.
		UserClass* Object;
		UserClass* Lock() const { return Object; }
		const void* GetIdentity() const { return Object; }
		UObject* GetUObject() const { return nullptr; }
	};

	template<typename UserClass, ESPMode Mode> struct TSharedOwner
	{
		TWeakPtr<UserClass, Mode> Object;
		const void* Identity;
		TSharedPtr<UserClass, Mode> Lock() const { return Object.Pin(); }
		const void* GetIdentity() const { return Identity; }
		UObject* GetUObject() const { return nullptr; }
	};

	template<typename UserClass> struct TObjectOwner
	{
		using FWeakPointer = typename TDependentType<FWeakObjectPtr, UserClass>::Result;
		explicit TObjectOwner(UserClass* InObject)
			: Object(InObject)
			, Weak(InObject)
		{}
		// Weak tells whether the object lives. Object keeps the typed pointer, which also serves
		// as identity after the object's death.
		UserClass* Lock() const { return Weak.Get() ? Object : nullptr; }
		const void* GetIdentity() const { return Object; }
		UObject* GetUObject() const { return Weak.Get(); }

		UserClass* Object;
		FWeakPointer Weak;
	};

	/** Calls a method of UserClass, be it const or not. */
	template<typename UserClass, typename Ret, typename... Args> struct TDelegateMethod
	{
		using FClass = std::remove_const_t<UserClass>;
		using FFunction = Ret (FClass::*)(Args...);
		// Left out for a const UserClass, so a const object can be bound only to a const method.
		TDelegateMethod(Ret (FClass::*InFunction)(Args...))
			requires(!std::is_const_v<UserClass>)
			: Function(InFunction)
		{}
		// Stored as a non-const method, so that one field serves both kinds.
		TDelegateMethod(Ret (FClass::*InFunction)(Args...) const)
			: Function(reinterpret_cast<FFunction>(InFunction))
		{}

		template<typename... CallArgs> Ret operator()(UserClass& Object, CallArgs&&... InArgs) const
		{
			return (const_cast<FClass&>(Object).*Function)(Forward<CallArgs>(InArgs)...);
		}
		FFunction Function;
	};

	template<typename Signature, bool bPassOwner, typename OwnerType, typename FunctorType, typename... PayloadTypes> class TBoundDelegateInstance;

	template<typename Ret, typename... Params, bool bPassOwner, typename OwnerType, typename FunctorType, typename... PayloadTypes>
	class TBoundDelegateInstance<Ret(Params...), bPassOwner, OwnerType, FunctorType, PayloadTypes...> final : public TDelegateInstance<Ret, Params...>
	{
	public:
		template<typename InFunctor, typename... InPayload>
		TBoundDelegateInstance(OwnerType&& InOwner, InFunctor&& InFunction, InPayload&&... InVars)
			: Owner(MoveTemp(InOwner))
			, Functor(Forward<InFunctor>(InFunction))
			, Payload(Forward<InPayload>(InVars)...)
		{}

		// Holds for this moment only, since the lock is released at once. ExecuteIfSafe keeps its
		// lock during the call.
		bool IsSafeToExecute() const override { return bool(Owner.Lock()); }
		const void* GetBoundObject() const override { return Owner.GetIdentity(); }
		UObject* GetUObject() const override { return Owner.GetUObject(); }
		Ret Execute(Params&&... Args) const override
		{
			// Stays in scope until the call returns. For a shared object it is a strong pointer,
			// so the function may drop the last other reference.
			auto Lock = Owner.Lock();
			if (UNLIKELY(!Lock))
			{
				OnUnboundFunction();
			}
			return Call(Lock, std::make_integer_sequence<uint32, sizeof...(PayloadTypes)>(), Forward<Params>(Args)...);
		}
		bool ExecuteIfSafe(Params&&... Args) const override
		{
			if constexpr (std::is_void_v<Ret>)
			{
				if (auto Lock = Owner.Lock())
				{
					Call(Lock, std::make_integer_sequence<uint32, sizeof...(PayloadTypes)>(), Forward<Params>(Args)...);
					return true;
				}
			}
			return false;
		}

	private:
		// With the argument 1.5f and the payload 7, a method is called as Functor(*Lock, 1.5f, 7).
		// The payload is not moved out, so later calls get it again.
		template<typename LockType, uint32... Indices> Ret Call(LockType& Lock, std::integer_sequence<uint32, Indices...>, Params&&... Args) const
		{
			if constexpr (bPassOwner)
				return Functor(*Lock, Forward<Params>(Args)..., Payload.template Get<Indices>()...);
			else if constexpr (std::is_void_v<Ret>)
				Functor(Forward<Params>(Args)..., Payload.template Get<Indices>()...);
			else
				return Functor(Forward<Params>(Args)..., Payload.template Get<Indices>()...);
		}

		OwnerType Owner;
		// Mutable, so that a lambda may change its own captures although Execute is const.
		mutable FunctorType Functor;
		mutable TTuple<PayloadTypes...> Payload;
	};

	/** Calls a reflected function by its name. Its arguments lie in one block of memory, in order, and each at its natural alignment. */
	template<typename UserClass, typename Ret, typename... Args> struct TReflectedCall
	{
		typename TDependentType<FName, UserClass>::Result Name;

		Ret operator()(UserClass& Object, Args... InArgs) const
		{
			auto* Function = Object.FindFunctionChecked(Name);
			alignas(16) uint8 Block[Size()] = {};
			SIZE_T Offset = 0;
			(Put<Args>(Block, Offset, InArgs), ...);
			if constexpr (std::is_void_v<Ret>)
			{
				Object.ProcessEvent(Function, Block);
				TakeBack(Block, InArgs...);
			}
			else
			{
				// The result lies behind the arguments. It is constructed first, because
				// ProcessEvent gets a block of living objects.
				auto* Result = new (static_cast<void*>(Block + Next<Ret>(Offset))) Ret();
				Object.ProcessEvent(Function, Block);
				TakeBack(Block, InArgs...);
				Ret Copy = MoveTemp(*Result);
				Result->~Ret();
				return Copy;
			}
		}

	private:
		// An upper limit, as padding is always less than the alignment. A bool and a double
		// without a result give 2 + 16 + 1 = 19 bytes, of which 16 are used. The 1 avoids an empty
		// array.
		static constexpr SIZE_T Size() { return (0 + ... + (sizeof(std::decay_t<Args>) + alignof(std::decay_t<Args>))) + ReturnSize() + 1; }
		static constexpr SIZE_T ReturnSize()
		{
			if constexpr (std::is_void_v<Ret>)
				return 0;
			else
				return sizeof(Ret) + alignof(Ret);
		}
		// From offset 1, an int32 is placed at 4 and the offset becomes 8.
		template<typename T> static SIZE_T Next(SIZE_T& Offset)
		{
			const SIZE_T Position = Align(Offset, alignof(T));
			Offset = Position + sizeof(T);
			return Position;
		}
		template<typename T, typename Value> static void Put(uint8* Block, SIZE_T& Offset, Value& In)
		{
			new (static_cast<void*>(Block + Next<std::decay_t<T>>(Offset))) std::decay_t<T>(In);
		}
		/** Copies the values of reference parameters back to the caller, and destroys the arguments. */
		static void TakeBack(uint8* Block, std::remove_reference_t<Args>&... Out)
		{
			// Walks the arguments again in the order of Put, so that it arrives at the same
			// positions.
			SIZE_T Offset = 0;
			auto One = [&]<typename T>(std::type_identity<T>, auto& Value)
			{
				using FValue = std::decay_t<T>;
				FValue* Stored = reinterpret_cast<FValue*>(Block + Next<FValue>(Offset));
				if constexpr (std::is_lvalue_reference_v<T> && !std::is_const_v<std::remove_reference_t<T>>)
					Value = MoveTemp(*Stored);
				Stored->~FValue();
			};
			(One(std::type_identity<Args>(), Out), ...);
		}
	};
}
