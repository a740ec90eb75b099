/*
 * Binds reflected functions to events by name and calls them through a parameter block.
 * FScriptDelegate holds one weak object reference with a function name, and
 * FMulticastScriptDelegate keeps a list of such pairs. The DECLARE_ macros derive a typed class
 * from one of the two: it copies the arguments of Execute or Broadcast into a TParms struct, hands
 * its address to Process, then copies reference parameters back to the caller. The AddDynamic
 * family of macros turns one method expression into both a compile-time signature check and the
 * name that is stored.
 */
#pragma once

#include <type_traits>

#include "Containers/Array.h"
#include "Containers/UnrealString.h"
#include "UObject/NameTypes.h"
#include "UObject/ObjectPtr.h"
#include "UObject/WeakObjectPtr.h"

/** A dynamic delegate: a weak reference to an object and the name of one of its reflected functions. */
class COREUOBJECT_API FScriptDelegate
{
public:
	// Only the object and the name are kept, so nothing here checks a signature. The typed classes
	// do that before they call this.
	void BindUFunction(UObject* InObject, const FName& InFunctionName);
	void Unbind()
	{
		// Both parts are cleared together. An empty name alone already makes IsCompactable true,
		// and a reset object keeps the delegate equal to other unbound ones.
		Object.Reset();
		FunctionName = FName();
	}
	void Clear() { Unbind(); }

	/** Returns whether the object is alive and has the function. */
	bool IsBound() const;
	// The null test comes first because Get() gives null for a destroyed object, which would
	// otherwise match a null argument. Addresses are compared untyped, so the caller must pass the
	// address of the UObject itself, not that of a second base class inside it.
	bool IsBoundToObject(const void* InUserObject) const { return InUserObject && (const void*)Object.Get() == InUserObject; }
	/** Returns whether the delegate can never be called again, because it has no function or its object is destroyed. */
	bool IsCompactable() const { return FunctionName.IsNone() || !Object.Get(true); }

	UObject* GetUObject() const { return Object.Get(); }
	UObject* GetUObjectEvenIfUnreachable() const { return Object.GetEvenIfUnreachable(); }
	FName GetFunctionName() const { return FunctionName; }
	/** Returns the binding as "/Path/Of.Object.Function". */
	FString ToString() const;

	/** Calls the function with its parameter block. False if it is not bound. */
	bool Process(void* Parameters) const;

	// Compares the stored index and serial number rather than resolved pointers, so two delegates
	// whose different objects have both been destroyed do not become equal just because both
	// resolve to null.
	bool operator==(const FScriptDelegate& Other) const { return FunctionName == Other.FunctionName && Object.HasSameIndexAndSerialNumber(Other.Object); }
	// Built from the same two parts that operator== compares. A field added to one must be
	// considered for the other, since equal delegates must have equal hashes.
	friend uint32 GetTypeHash(const FScriptDelegate& Delegate) { return GetTypeHash(Delegate.Object) ^ GetTypeHash(Delegate.FunctionName); }

private:
	// Weak, so a binding does not keep its object alive, and listeners need not unbind before they
	// are destroyed.
	FWeakObjectPtr Object;
	// None marks a delegate without a function. The function is identified by this name alone, so
	// renaming a handler also changes what has to be stored here.
	FName FunctionName;
};

/** A list of dynamic delegates, called in the order in which they were added. They may change the list during a broadcast. */
class COREUOBJECT_API FMulticastScriptDelegate
{
public:
	bool IsBound() const;
	bool Contains(const FScriptDelegate& Delegate) const { return InvocationList.Contains(Delegate); }
	// Takes the pair directly, so that a caller such as __Internal_IsAlreadyBound need not build a
	// delegate first.
	bool Contains(const UObject* Object, FName FunctionName) const;

	void Add(const FScriptDelegate& Delegate);
	void AddUnique(const FScriptDelegate& Delegate);
	void Remove(const FScriptDelegate& Delegate);
	void Remove(const UObject* Object, FName FunctionName);
	void RemoveAll(const UObject* Object);
	void Clear() { InvocationList.Empty(); }

	// Entries may refer to objects that are already destroyed. A count above zero therefore does
	// not prove that anything can be called.
	const TArray<FScriptDelegate>& GetInvocationList() const { return InvocationList; }
	TArray<FScriptDelegate>& GetInvocationList() { return InvocationList; }
	FString ToString() const;

	// Returns nothing, unlike the single delegate's Process. Broadcast hands over one block for
	// the whole list, not one for each entry.
	void Process(void* Parameters) const;

	// Order matters: a list of A, B differs from a list of B, A, although both hold the same
	// bindings.
	bool operator==(const FMulticastScriptDelegate& Other) const { return InvocationList == Other.InvocationList; }

private:
	TArray<FScriptDelegate> InvocationList;

	void Compact();
};

namespace ScriptDelegateDetail
{
	/** Extracts "Func" from "&UFoo::Func". */
	COREUOBJECT_API FName FunctionName(const TCHAR* MethodText);

	/** Defers the need for the complete type until the delegate is used, so that headers can declare the type forward. */
	template<int Later, typename T> struct TLater
	{
		using Type = std::decay_t<T>;
	};

	/** Copies back to the caller what a function wrote to a reference parameter. */
	template<typename T, typename V> void CopyBack(T&& Argument, V& Value)
	{
		// T is the declared parameter type, given explicitly by SCRIPT_DELEGATE_BACK. For int32&
		// the branch is compiled; for int32 or const FString& it is dropped, which also keeps the
		// assignment from failing to compile on a const target.
		if constexpr (std::is_lvalue_reference_v<T> && !std::is_const_v<std::remove_reference_t<T>>)
		{
			Argument = Value;
		}
	}
}

// Each place of use gets its own lambda and thus its own static name, so the text is parsed once,
// on the first pass, and the returned reference stays valid. The lambda captures nothing, so
// MethodText cannot use local variables.
#define STATIC_FUNCTION_FNAME(MethodText) \
	( \
		[]() -> const FName& \
		{ \
			static const FName Name = ScriptDelegateDetail::FunctionName(MethodText); \
			return Name; \
		}())

// Used like functions of a delegate: OnThing.AddDynamic(this, &UFoo::HandleThing)
#define BindDynamic(UserObject, FuncName) __Internal_BindDynamic(ToRawPtr(UserObject), FuncName, STATIC_FUNCTION_FNAME(TEXT(#FuncName)))
// The method is used twice: as a pointer, whose type must fit TMethod, and as text, so
// "&UFoo::HandleThing" yields the name HandleThing. UserClass is deduced from the object alone, so
// a method of a base class is accepted too. A const method does not fit the pointer type.
#define AddDynamic(UserObject, FuncName) __Internal_AddDynamic(ToRawPtr(UserObject), FuncName, STATIC_FUNCTION_FNAME(TEXT(#FuncName)))
#define AddUniqueDynamic(UserObject, FuncName) __Internal_AddUniqueDynamic(ToRawPtr(UserObject), FuncName, STATIC_FUNCTION_FNAME(TEXT(#FuncName)))
// Needs the same object and method as the matching AddDynamic, because the entry is found by that
// pair.
#define RemoveDynamic(UserObject, FuncName) __Internal_RemoveDynamic(ToRawPtr(UserObject), FuncName, STATIC_FUNCTION_FNAME(TEXT(#FuncName)))

// Strips the parentheses from a list that was passed as one macro argument. With Args as (int32 A,
// float B), "SCRIPT_DELEGATE_UNWRAP Args" expands to int32 A, float B; without the parentheses the
// comma would split the list into two arguments.
#define SCRIPT_DELEGATE_UNWRAP(...) __VA_ARGS__
// Declares a field of the decayed type, so const FString& is stored as an FString. Process sees
// only a void pointer, so the types and order of these fields must match the parameters of the
// bound function.
#define SCRIPT_DELEGATE_PARM(T, N) typename ScriptDelegateDetail::TLater<Later, T>::Type N{};
// N names both the caller's argument and the field in Parms. The cast restores the declared type:
// for int32& it refers to the caller's variable, for a plain value it makes a temporary that
// CopyBack ignores.
#define SCRIPT_DELEGATE_BACK(T, N) ScriptDelegateDetail::CopyBack<T>(static_cast<T>(N), Parms.N);

// Fields: the parameter block. Args: "T1 N1, T2 N2". Names: "N1, N2". Types: "T1, T2". Back: what is copied back.
#define SCRIPT_DELEGATE_MULTICAST(DelegateName, Fields, Args, Names, Types, Back) \
	class DelegateName : public FMulticastScriptDelegate \
	{ \
	public: \
		template<int Later> struct TParms \
		{ \
			Fields \
		}; \
		using FParms = TParms<0>; \
		template<class UserClass> struct TMethod \
		{ \
			using Type = void (UserClass::*)(SCRIPT_DELEGATE_UNWRAP Types); \
		}; \
		template<int Later = 0> void Broadcast(SCRIPT_DELEGATE_UNWRAP Args) const \
		{ \
			if (GetInvocationList().Num() > 0) \
			{ \
				TParms<Later> Parms{ SCRIPT_DELEGATE_UNWRAP Names }; \
				Process(&Parms); \
				Back \
			} \
		} \
		template<class UserClass> void __Internal_AddDynamic(UserClass* Object, typename TMethod<UserClass>::Type, const FName& Function) \
		{ \
			Add(Make(Object, Function)); \
		} \
		template<class UserClass> void __Internal_AddUniqueDynamic(UserClass* Object, typename TMethod<UserClass>::Type, const FName& Function) \
		{ \
			AddUnique(Make(Object, Function)); \
		} \
		template<class UserClass> void __Internal_RemoveDynamic(UserClass* Object, typename TMethod<UserClass>::Type, const FName& Function) \
		{ \
			Remove((const UObject*)Object, Function); \
		} \
		template<class UserClass> bool __Internal_IsAlreadyBound(UserClass* Object, typename TMethod<UserClass>::Type, const FName& Function) const \
		{ \
			return Contains((const UObject*)Object, Function); \
		} \
\
	private: \
		template<class UserClass> static FScriptDelegate Make(UserClass* Object, const FName& Function) \
		{ \
			FScriptDelegate Delegate; \
			Delegate.BindUFunction((UObject*)Object, Function); \
			return Delegate; \
		} \
	};

// ReturnField stands after Fields because Parms is initialized by position from the arguments
// alone, which leaves the return value at its empty default. Back runs before ReturnStatement, or
// reference results would be lost. Execute ignores whether a call took place, while ExecuteIfBound
// reports that and drops the return value. If nothing is bound, copying back only gives the
// caller's variables the values they had. The constructor from FScriptDelegate has no method type
// to check, so its caller must ensure that the signature fits.
#define SCRIPT_DELEGATE_SINGLE(DelegateName, ReturnType, ReturnField, ReturnStatement, Fields, Args, Names, Types, Back) \
	class DelegateName : public FScriptDelegate \
	{ \
	public: \
		template<int Later> struct TParms \
		{ \
			Fields ReturnField \
		}; \
		using FParms = TParms<0>; \
		template<class UserClass> struct TMethod \
		{ \
			using Type = ReturnType (UserClass::*)(SCRIPT_DELEGATE_UNWRAP Types); \
		}; \
		DelegateName() = default; \
		DelegateName(const FScriptDelegate& Other) \
			: FScriptDelegate(Other) \
		{} \
		/** Does nothing, and gives an empty value, where nothing is bound. */ \
		template<int Later = 0> ReturnType Execute(SCRIPT_DELEGATE_UNWRAP Args) const \
		{ \
			TParms<Later> Parms{ SCRIPT_DELEGATE_UNWRAP Names }; \
			Process(&Parms); \
			Back ReturnStatement \
		} \
		template<int Later = 0> bool ExecuteIfBound(SCRIPT_DELEGATE_UNWRAP Args) const \
		{ \
			TParms<Later> Parms{ SCRIPT_DELEGATE_UNWRAP Names }; \
			const bool bCalled = Process(&Parms); \
			Back return bCalled; \
		} \
		template<class UserClass> void __Internal_BindDynamic(UserClass* Object, typename TMethod<UserClass>::Type, const FName& Function) \
		{ \
			BindUFunction((UObject*)Object, Function); \
		} \
	};

// The blanks are the return field, return statement, fields and copy-back, all empty here.
// ReturnStatement carries its own semicolon, so it can vanish for void.
#define DECLARE_DYNAMIC_DELEGATE(DelegateName) SCRIPT_DELEGATE_SINGLE(DelegateName, void, , , , (), (), (), )
#define DECLARE_DYNAMIC_DELEGATE_RetVal(ReturnValueType, DelegateName) \
	SCRIPT_DELEGATE_SINGLE(DelegateName, ReturnValueType, SCRIPT_DELEGATE_PARM(ReturnValueType, ReturnValue), return Parms.ReturnValue;, , (), (), (), )
// Broadcast returns void, so the multicast macros take no return type. A function can still hand
// back a result through a reference parameter.
#define DECLARE_DYNAMIC_MULTICAST_DELEGATE(DelegateName) SCRIPT_DELEGATE_MULTICAST(DelegateName, , (), (), (), )
// With int32& and Score, the block gets a field int32 Score, Execute takes int32& Score, and the
// field is assigned to the caller's variable after the call. Type and name are separate arguments
// because the method type needs the type alone. A type with a bare comma, such as TMap<A, B>,
// needs an alias, since the preprocessor would split it.
#define DECLARE_DYNAMIC_DELEGATE_OneParam(DelegateName, T1, N1) \
	SCRIPT_DELEGATE_SINGLE(DelegateName, void, , , SCRIPT_DELEGATE_PARM(T1, N1), (T1 N1), (N1), (T1), SCRIPT_DELEGATE_BACK(T1, N1))
// With bool, FCheck, int32 and Level, the block holds Level, then ReturnValue. Parms{ Level }
// leaves ReturnValue false until the function sets it. No parameter may itself be called
// ReturnValue, as the struct would then have two members of that name.
#define DECLARE_DYNAMIC_DELEGATE_RetVal_OneParam(ReturnValueType, DelegateName, T1, N1) \
	SCRIPT_DELEGATE_SINGLE(DelegateName, ReturnValueType, SCRIPT_DELEGATE_PARM(ReturnValueType, ReturnValue), return Parms.ReturnValue; \
		, SCRIPT_DELEGATE_PARM(T1, N1), (T1 N1), (N1), (T1), SCRIPT_DELEGATE_BACK(T1, N1))
// Arguments are copied into the block only if the list has entries. With an empty list, the
// caller's reference arguments are not touched.
#define DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam(DelegateName, T1, N1) \
	SCRIPT_DELEGATE_MULTICAST(DelegateName, SCRIPT_DELEGATE_PARM(T1, N1), (T1 N1), (N1), (T1), SCRIPT_DELEGATE_BACK(T1, N1))
#define DECLARE_DYNAMIC_DELEGATE_TwoParams(DelegateName, T1, N1, T2, N2) \
	SCRIPT_DELEGATE_SINGLE(DelegateName, void, , , SCRIPT_DELEGATE_PARM(T1, N1) SCRIPT_DELEGATE_PARM(T2, N2), (T1 N1, T2 N2), (N1, N2), (T1, T2), \
		SCRIPT_DELEGATE_BACK(T1, N1) SCRIPT_DELEGATE_BACK(T2, N2))
#define DECLARE_DYNAMIC_DELEGATE_RetVal_TwoParams(ReturnValueType, DelegateName, T1, N1, T2, N2) \
	SCRIPT_DELEGATE_SINGLE(DelegateName, ReturnValueType, SCRIPT_DELEGATE_PARM(ReturnValueType, ReturnValue), return Parms.ReturnValue;, \
		SCRIPT_DELEGATE_PARM(T1, N1) SCRIPT_DELEGATE_PARM(T2, N2), (T1 N1, T2 N2), (N1, N2), (T1, T2), \
		SCRIPT_DELEGATE_BACK(T1, N1) SCRIPT_DELEGATE_BACK(T2, N2))
#define DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams(DelegateName, T1, N1, T2, N2) \
	SCRIPT_DELEGATE_MULTICAST(DelegateName, SCRIPT_DELEGATE_PARM(T1, N1) SCRIPT_DELEGATE_PARM(T2, N2), (T1 N1, T2 N2), (N1, N2), (T1, T2), \
		SCRIPT_DELEGATE_BACK(T1, N1) SCRIPT_DELEGATE_BACK(T2, N2))
#define DECLARE_DYNAMIC_DELEGATE_ThreeParams(DelegateName, T1, N1, T2, N2, T3, N3) \
	SCRIPT_DELEGATE_SINGLE(DelegateName, void, , , SCRIPT_DELEGATE_PARM(T1, N1) SCRIPT_DELEGATE_PARM(T2, N2) SCRIPT_DELEGATE_PARM(T3, N3), \
		(T1 N1, T2 N2, T3 N3), (N1, N2, N3), (T1, T2, T3), SCRIPT_DELEGATE_BACK(T1, N1) SCRIPT_DELEGATE_BACK(T2, N2) SCRIPT_DELEGATE_BACK(T3, N3))
#define DECLARE_DYNAMIC_DELEGATE_RetVal_ThreeParams(ReturnValueType, DelegateName, T1, N1, T2, N2, T3, N3) \
	SCRIPT_DELEGATE_SINGLE(DelegateName, ReturnValueType, SCRIPT_DELEGATE_PARM(ReturnValueType, ReturnValue), return Parms.ReturnValue;, \
		SCRIPT_DELEGATE_PARM(T1, N1) SCRIPT_DELEGATE_PARM(T2, N2) SCRIPT_DELEGATE_PARM(T3, N3), (T1 N1, T2 N2, T3 N3), (N1, N2, N3), (T1, T2, T3), \
		SCRIPT_DELEGATE_BACK(T1, N1) SCRIPT_DELEGATE_BACK(T2, N2) SCRIPT_DELEGATE_BACK(T3, N3))
#define DECLARE_DYNAMIC_MULTICAST_DELEGATE_ThreeParams(DelegateName, T1, N1, T2, N2, T3, N3) \
	SCRIPT_DELEGATE_MULTICAST(DelegateName, SCRIPT_DELEGATE_PARM(T1, N1) SCRIPT_DELEGATE_PARM(T2, N2) SCRIPT_DELEGATE_PARM(T3, N3), (T1 N1, T2 N2, T3 N3), \
		(N1, N2, N3), (T1, T2, T3), SCRIPT_DELEGATE_BACK(T1, N1) SCRIPT_DELEGATE_BACK(T2, N2) SCRIPT_DELEGATE_BACK(T3, N3))
#define DECLARE_DYNAMIC_DELEGATE_FourParams(DelegateName, T1, N1, T2, N2, T3, N3, T4, N4) \
	SCRIPT_DELEGATE_SINGLE(DelegateName, void, , , \
		SCRIPT_DELEGATE_PARM(T1, N1) SCRIPT_DELEGATE_PARM(T2, N2) SCRIPT_DELEGATE_PARM(T3, N3) SCRIPT_DELEGATE_PARM(T4, N4), (T1 N1, T2 N2, T3 N3, T4 N4), \
		(N1, N2, N3, N4), (T1, T2, T3, T4), \
		SCRIPT_DELEGATE_BACK(T1, N1) SCRIPT_DELEGATE_BACK(T2, N2) SCRIPT_DELEGATE_BACK(T3, N3) SCRIPT_DELEGATE_BACK(T4, N4))
#define DECLARE_DYNAMIC_DELEGATE_RetVal_FourParams(ReturnValueType, DelegateName, T1, N1, T2, N2, T3, N3, T4, N4) \
	SCRIPT_DELEGATE_SINGLE(DelegateName, ReturnValueType, SCRIPT_DELEGATE_PARM(ReturnValueType, ReturnValue), return Parms.ReturnValue;, \
		SCRIPT_DELEGATE_PARM(T1, N1) SCRIPT_DELEGATE_PARM(T2, N2) SCRIPT_DELEGATE_PARM(T3, N3) SCRIPT_DELEGATE_PARM(T4, N4), (T1 N1, T2 N2, T3 N3, T4 N4), \
		(N1, N2, N3, N4), (T1, T2, T3, T4), \
		SCRIPT_DELEGATE_BACK(T1, N1) SCRIPT_DELEGATE_BACK(T2, N2) SCRIPT_DELEGATE_BACK(T3, N3) SCRIPT_DELEGATE_BACK(T4, N4))
// Values are copied back from N1 to N4. If a caller passes one variable for two reference
// parameters, the later one decides its final value.
#define DECLARE_DYNAMIC_MULTICAST_DELEGATE_FourParams(DelegateName, T1, N1, T2, N2, T3, N3, T4, N4) \
	SCRIPT_DELEGATE_MULTICAST(DelegateName, \
		SCRIPT_DELEGATE_PARM(T1, N1) SCRIPT_DELEGATE_PARM(T2, N2) SCRIPT_DELEGATE_PARM(T3, N3) SCRIPT_DELEGATE_PARM(T4, N4), (T1 N1, T2 N2, T3 N3, T4 N4), \
		(N1, N2, N3, N4), (T1, T2, T3, T4), \
		SCRIPT_DELEGATE_BACK(T1, N1) SCRIPT_DELEGATE_BACK(T2, N2) SCRIPT_DELEGATE_BACK(T3, N3) SCRIPT_DELEGATE_BACK(T4, N4))
#define DECLARE_DYNAMIC_DELEGATE_RetVal_FiveParams(ReturnValueType, DelegateName, T1, N1, T2, N2, T3, N3, T4, N4, T5, N5) \
	SCRIPT_DELEGATE_SINGLE(DelegateName, ReturnValueType, SCRIPT_DELEGATE_PARM(ReturnValueType, ReturnValue), return Parms.ReturnValue;, \
		SCRIPT_DELEGATE_PARM(T1, N1) SCRIPT_DELEGATE_PARM(T2, N2) SCRIPT_DELEGATE_PARM(T3, N3) SCRIPT_DELEGATE_PARM(T4, N4) SCRIPT_DELEGATE_PARM(T5, N5), \
		(T1 N1, T2 N2, T3 N3, T4 N4, T5 N5), (N1, N2, N3, N4, N5), (T1, T2, T3, T4, T5), \
		SCRIPT_DELEGATE_BACK(T1, N1) SCRIPT_DELEGATE_BACK(T2, N2) SCRIPT_DELEGATE_BACK(T3, N3) SCRIPT_DELEGATE_BACK(T4, N4) SCRIPT_DELEGATE_BACK(T5, N5))
// Every parameter is listed in the copy-back, whatever its type, because CopyBack itself picks out
// the non-const references.
#define DECLARE_DYNAMIC_MULTICAST_DELEGATE_FiveParams(DelegateName, T1, N1, T2, N2, T3, N3, T4, N4, T5, N5) \
	SCRIPT_DELEGATE_MULTICAST(DelegateName, \
		SCRIPT_DELEGATE_PARM(T1, N1) SCRIPT_DELEGATE_PARM(T2, N2) SCRIPT_DELEGATE_PARM(T3, N3) SCRIPT_DELEGATE_PARM(T4, N4) SCRIPT_DELEGATE_PARM(T5, N5), \
		(T1 N1, T2 N2, T3 N3, T4 N4, T5 N5), (N1, N2, N3, N4, N5), (T1, T2, T3, T4, T5), \
		SCRIPT_DELEGATE_BACK(T1, N1) SCRIPT_DELEGATE_BACK(T2, N2) SCRIPT_DELEGATE_BACK(T3, N3) SCRIPT_DELEGATE_BACK(T4, N4) SCRIPT_DELEGATE_BACK(T5, N5))
#define DECLARE_DYNAMIC_MULTICAST_DELEGATE_SixParams(DelegateName, T1, N1, T2, N2, T3, N3, T4, N4, T5, N5, T6, N6) \
	SCRIPT_DELEGATE_MULTICAST(DelegateName, \
		SCRIPT_DELEGATE_PARM(T1, N1) SCRIPT_DELEGATE_PARM(T2, N2) SCRIPT_DELEGATE_PARM(T3, N3) SCRIPT_DELEGATE_PARM(T4, N4) SCRIPT_DELEGATE_PARM(T5, N5) \
			SCRIPT_DELEGATE_PARM(T6, N6), \
		(T1 N1, T2 N2, T3 N3, T4 N4, T5 N5, T6 N6), (N1, N2, N3, N4, N5, N6), (T1, T2, T3, T4, T5, T6), \
		SCRIPT_DELEGATE_BACK(T1, N1) SCRIPT_DELEGATE_BACK(T2, N2) SCRIPT_DELEGATE_BACK(T3, N3) SCRIPT_DELEGATE_BACK(T4, N4) SCRIPT_DELEGATE_BACK(T5, N5) \
			SCRIPT_DELEGATE_BACK(T6, N6))
// A parameter declared by value is copied into its field and once more by the cast in the
// copy-back. Declaring large types as const references avoids that second copy.
#define DECLARE_DYNAMIC_MULTICAST_DELEGATE_SevenParams(DelegateName, T1, N1, T2, N2, T3, N3, T4, N4, T5, N5, T6, N6, T7, N7) \
	SCRIPT_DELEGATE_MULTICAST(DelegateName, \
		SCRIPT_DELEGATE_PARM(T1, N1) SCRIPT_DELEGATE_PARM(T2, N2) SCRIPT_DELEGATE_PARM(T3, N3) SCRIPT_DELEGATE_PARM(T4, N4) SCRIPT_DELEGATE_PARM(T5, N5) \
			SCRIPT_DELEGATE_PARM(T6, N6) SCRIPT_DELEGATE_PARM(T7, N7), \
		(T1 N1, T2 N2, T3 N3, T4 N4, T5 N5, T6 N6, T7 N7), (N1, N2, N3, N4, N5, N6, N7), (T1, T2, T3, T4, T5, T6, T7), \
		SCRIPT_DELEGATE_BACK(T1, N1) SCRIPT_DELEGATE_BACK(T2, N2) SCRIPT_DELEGATE_BACK(T3, N3) SCRIPT_DELEGATE_BACK(T4, N4) SCRIPT_DELEGATE_BACK(T5, N5) \
			SCRIPT_DELEGATE_BACK(T6, N6) SCRIPT_DELEGATE_BACK(T7, N7))
// Fields, names and types must list the parameters in the same order. Swapping N8 and N9 in the
// names alone would compile if their types agree, but would put each value into the other's field.
#define DECLARE_DYNAMIC_MULTICAST_DELEGATE_NineParams(DelegateName, T1, N1, T2, N2, T3, N3, T4, N4, T5, N5, T6, N6, T7, N7, T8, N8, T9, N9) \
	SCRIPT_DELEGATE_MULTICAST(DelegateName, \
		SCRIPT_DELEGATE_PARM(T1, N1) SCRIPT_DELEGATE_PARM(T2, N2) SCRIPT_DELEGATE_PARM(T3, N3) SCRIPT_DELEGATE_PARM(T4, N4) SCRIPT_DELEGATE_PARM(T5, N5) \
			SCRIPT_DELEGATE_PARM(T6, N6) SCRIPT_DELEGATE_PARM(T7, N7) SCRIPT_DELEGATE_PARM(T8, N8) SCRIPT_DELEGATE_PARM(T9, N9), \
		(T1 N1, T2 N2, T3 N3, T4 N4, T5 N5, T6 N6, T7 N7, T8 N8, T9 N9), (N1, N2, N3, N4, N5, N6, N7, N8, N9), (T1, T2, T3, T4, T5, T6, T7, T8, T9), \
		SCRIPT_DELEGATE_BACK(T1, N1) SCRIPT_DELEGATE_BACK(T2, N2) SCRIPT_DELEGATE_BACK(T3, N3) SCRIPT_DELEGATE_BACK(T4, N4) SCRIPT_DELEGATE_BACK(T5, N5) \
			SCRIPT_DELEGATE_BACK(T6, N6) SCRIPT_DELEGATE_BACK(T7, N7) SCRIPT_DELEGATE_BACK(T8, N8) SCRIPT_DELEGATE_BACK(T9, N9))
