/*
 * Describes the members of reflected types at run time and creates, copies, compares, stores and
 * prints their values through untyped pointers. CreateProperties turns generated tables into
 * FProperty objects, which add a byte offset to a container's address and pass the result to
 * virtual operations that each kind of value implements. Array, set, map and optional properties
 * own inner properties and hand the work on their elements to them. A value must be initialised
 * before it is read or assigned, and destroyed at the end. The script helpers edit containers
 * through these properties, and TFieldIterator walks a type's fields up through its bases.
 */
#pragma once

#include "Containers/Array.h"
#include "Containers/ScriptArray.h"
#include "Containers/ScriptSet.h"
#include "Containers/UnrealString.h"
#include "Templates/TypeHash.h"
#include "UObject/Class.h"
#include "UObject/Field.h"
#include "UObject/ObjectMacros.h"
#include "UObject/PropertyPortFlags.h"

class FArchive;
class FMulticastScriptDelegate;
class FOutputDevice;
class FPreparedTag;
class FPropertyTextReader;
class FReferenceSchema;
class FScriptDelegate;
class FText;
class UEnum;
class UFunction;
class UPackageMap;
class UScriptStruct;
struct FObjectInstancingGraph;
struct FPropertyTag;

/** A type that a property refers to. It is resolved on first use, because types may refer to each other in cycles. */
template<class T> class COREUOBJECT_API TTypeReference
{
public:
	// Only stores the getter. Calling it here could ask for a type that is itself still being
	// built.
	TTypeReference(ReflectedTypes::FTypeGetter InGetter)
		: Getter(InGetter)
	{}

	T* Get() const
	{
		// Acquire order pairs with a releasing store of the pointer: a thread that sees the
		// pointer also sees what was written to the type before it was published.
		T* const Known = __atomic_load_n(&Type, __ATOMIC_ACQUIRE);
		// Once the type is known, a use costs one load and one branch. Several threads may see
		// null at the same time and enter Find together.
		return LIKELY(Known != nullptr) ? Known : Find();
	}
	// Lets a reference stand wherever a T* is expected. Each such use goes through Get(), so even
	// a plain comparison with null can trigger the resolution.
	operator T*() const { return Get(); }
	T* operator->() const { return Get(); }

private:
	T* Find() const;

	ReflectedTypes::FTypeGetter Getter;
	// Null means "not resolved yet". It is mutable because the const Get() has to be able to lead
	// to filling it.
	mutable T* Type = nullptr;
};

// Extern keeps each including file from instantiating these itself. Find has no body in this
// header, so a reference to another type needs its own explicit instantiation to link.
extern template class TTypeReference<UClass>;
extern template class TTypeReference<UScriptStruct>;
extern template class TTypeReference<UFunction>;

// Gives a field class its run-time identity. The name is pasted onto FIELDCAST_, so a constant of
// that name must exist, and StaticClass needs a definition for each class. GetClass is virtual, so
// a call through an FProperty pointer gives the most derived class. The macro leaves the access at
// public.
#define DECLARE_FIELD(TClass, TSuper) \
public: \
	using Super = TSuper; \
	using ThisClass = TClass; \
	static constexpr uint64 StaticCastFlag = FIELDCAST_##TClass; \
	static FFieldClass* StaticClass(); \
	FFieldClass* GetClass() const override { return StaticClass(); }

/** Describes a member of a class or struct, a parameter, or a container element, and operates on its value without knowing the C++ type. */
class COREUOBJECT_API FProperty : public FField
{
	DECLARE_FIELD(FProperty, FField)

public:
	int32 ArrayDim; // 1, or N for a member declared [N]
	// The size in bytes of one element, not of the whole member. It is also the distance between
	// neighbouring elements of a fixed array.
	int32 ElementSize;
	EPropertyFlags PropertyFlags;
	uint16 RepIndex = 0;
	FName RepNotifyFunc; // called after a replicated value arrived
	FProperty* PropertyLinkNext = nullptr; // The next property of the class, followed by those of its base.
	FProperty* SaveGameLinkNext = nullptr; // The next property that saved games hold.

	FProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table);
	~FProperty() override;

	/** Returns the address of the property's value within an object or struct. */
	template<class ValueType = void> ValueType* ContainerPtrToValuePtr(void* Container, int32 ArrayIndex = 0) const
	{
		// The address is container + offset + size * index: with offset 16, element size 4 and
		// index 2 it lies 24 bytes into the container. Neither the index nor a null container is
		// checked, so callers that may have a null container must test it first.
		return reinterpret_cast<ValueType*>(static_cast<uint8*>(Container) + Offset_Internal + ElementSize * ArrayIndex);
	}
	template<class ValueType = void> const ValueType* ContainerPtrToValuePtr(const void* Container, int32 ArrayIndex = 0) const
	{
		// Casts const away just to share the arithmetic; the return type puts it back.
		return ContainerPtrToValuePtr<ValueType>(const_cast<void*>(Container), ArrayIndex);
	}
	template<class ValueType = void> ValueType* ContainerPtrToValuePtr(UObject* Container, int32 ArrayIndex = 0) const
	{
		// The cast to void* selects the first overload. Passing the UObject* on unchanged would
		// pick this overload again and recurse without end.
		return ContainerPtrToValuePtr<ValueType>(reinterpret_cast<void*>(Container), ArrayIndex);
	}
	template<class ValueType = void> const ValueType* ContainerPtrToValuePtr(const UObject* Container, int32 ArrayIndex = 0) const
	{
		return ContainerPtrToValuePtr<ValueType>(reinterpret_cast<void*>(const_cast<UObject*>(Container)), ArrayIndex);
	}

	int32 GetOffset_ForInternal() const { return Offset_Internal; }
	int32 GetOffset_ForUFunction() const { return Offset_Internal; }
	// The size of the whole member: int32 X[4] has ArrayDim 4 and ElementSize 4, which gives 16.
	int32 GetSize() const { return ArrayDim * ElementSize; }
	// Guesses the alignment from the size, capped at 8: 2 bytes give 2, and 16 bytes give 8. Types
	// whose size does not tell their alignment must override it, as structs and weak references
	// do.
	virtual int32 GetMinAlignment() const { return ElementSize >= 8 ? 8 : ElementSize; }

	EPropertyFlags GetPropertyFlags() const { return PropertyFlags; }
	// Only adds flags; bits that are already set stay set, so this cannot clear one.
	void SetPropertyFlags(EPropertyFlags Flags) { PropertyFlags = EPropertyFlags(uint64(PropertyFlags) | uint64(Flags)); }
	// With Flags of 0 this returns false, whereas HasAllPropertyFlags returns true.
	bool HasAnyPropertyFlags(uint64 Flags) const { return (uint64(PropertyFlags) & Flags) != 0; }
	bool HasAllPropertyFlags(uint64 Flags) const { return (uint64(PropertyFlags) & Flags) == Flags; }

	/** Returns the name of the property's type as tagged data stores it, such as "IntProperty". */
	FName GetID() const { return GetClass()->GetFName(); }
	virtual FString GetCPPType() const = 0;

	/** Returns whether values of the other property can be copied to this one without conversion. */
	virtual bool SameType(const FProperty* Other) const;

	// Operations on a single element. Its memory is raw before it is initialised and after it is destroyed.
	virtual void InitializeElement(void* Value) const = 0;
	// Doing nothing suits values that own no memory, such as bools and plain pointers. A type that
	// owns something must override it, or destroying the value leaks.
	virtual void DestroyElement(void* Value) const {}
	// Dest must already be initialised, because implementations assign to it. On raw memory the
	// assignment of a type such as FString would treat random bytes as its old contents.
	virtual void CopySingleValue(void* Dest, const void* Src) const = 0;
	virtual void ClearElement(void* Value) const;
	// The overrides leave out the default for PortFlags, and C++ takes default arguments from the
	// static type. It can therefore be omitted in calls through an FProperty, but not through a
	// class that redeclares the method.
	virtual bool Identical(const void* A, const void* B, uint32 PortFlags = 0) const = 0; // A null B stands for the type's empty value.
	virtual uint32 GetValueTypeHash(const void* Value) const;
	// A type must opt in by overriding this together with GetValueTypeHash. Text, array, set, map,
	// optional and delegate properties keep the false.
	virtual bool HasValueTypeHash() const { return false; }

	// Operations on all ArrayDim elements.
	void InitializeValue(void* Value) const;
	void DestroyValue(void* Value) const;
	void ClearValue(void* Value) const;
	void CopyCompleteValue(void* Dest, const void* Src) const;
	// Covers all ArrayDim elements. The container's memory at this offset must be raw, or the old
	// value is overwritten without being destroyed.
	void InitializeValue_InContainer(void* Container) const { InitializeValue(ContainerPtrToValuePtr<void>(Container)); }
	void DestroyValue_InContainer(void* Container) const { DestroyValue(ContainerPtrToValuePtr<void>(Container)); }
	// Clears the one element at ArrayIndex, unlike the initialise, destroy and copy wrappers
	// beside it. For a member declared [N], use ClearValue or loop over the indices.
	void ClearValue_InContainer(void* Container, int32 ArrayIndex = 0) const { ClearElement(ContainerPtrToValuePtr<void>(Container, ArrayIndex)); }
	void CopyCompleteValue_InContainer(void* Dest, const void* Src) const
	{
		// Applies the same offset to both sides, so Dest and Src must both be containers of the
		// type that holds this property, or of one derived from it.
		CopyCompleteValue(ContainerPtrToValuePtr<void>(Dest), ContainerPtrToValuePtr<void>(Src));
	}
	bool Identical_InContainer(const void* A, const void* B, int32 ArrayIndex = 0, uint32 PortFlags = 0) const
	{
		// Null is tested before the offset is added. Otherwise a null container with offset 16
		// would become address 16, which Identical could no longer recognise as "compare with the
		// empty value". One element is compared, so a fixed array needs a call for each index.
		return Identical(ContainerPtrToValuePtr<void>(A, ArrayIndex), B ? ContainerPtrToValuePtr<void>(B, ArrayIndex) : nullptr, PortFlags);
	}

	/** Reads or writes one value, without a tag. For a struct, only the members that differ from Defaults are written. */
	virtual void SerializeItem(FArchive& Ar, void* Value, const void* Defaults = nullptr) const = 0;

	/** Reads or writes one value in the compact network form. Returns false if a reference could not be resolved yet. */
	virtual bool NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data, TArray<uint8>* MetaData = nullptr) const;

	/** Returns the size of a number, which SerializeItem stores as it is in memory; 0 for all other values. */
	virtual int32 GetFixedSerializedSize() const { return 0; }

	/** Returns the tag that precedes the property's values in tagged data, without size and index. Safe on any thread. */
	const FPreparedTag& GetTag() const
	{
		// Acquire order ensures that a thread which finds the pointer also finds a completely
		// built tag behind it, given a releasing store.
		const FPreparedTag* const Known = __atomic_load_n(&Tag, __ATOMIC_ACQUIRE);
		// Building happens on first use, so a property that is never stored with tags does not pay
		// for one.
		return LIKELY(Known != nullptr) ? *Known : MakeTag();
	}

	/** Reads a value that was written by a property of another type. Returns false if it cannot be converted; the caller then skips it. */
	virtual bool SerializeFromMismatchedTag(const FPropertyTag& Tag, FArchive& Ar, void* Value) const { return false; }

	/** Returns whether the property passes the archive's filters (save game, transient, editor only and so on). */
	bool ShouldSerializeValue(FArchive& Ar) const;

	// Text import and export; see FPropertyTextReader for the grammar. Import returns the position after the value, or null after an error.
	const TCHAR* ImportText_Direct(const TCHAR* Buffer, void* Value, UObject* OwnerObject, int32 PortFlags, FOutputDevice* ErrorText = nullptr) const;
	const TCHAR* ImportText_InContainer(const TCHAR* Buffer, void* Container, UObject* OwnerObject, int32 PortFlags, FOutputDevice* ErrorText = nullptr) const
	{
		// Fills element 0 only; a fixed array needs ImportText_Direct with the address of each
		// further element.
		return ImportText_Direct(Buffer, ContainerPtrToValuePtr<void>(Container), OwnerObject, PortFlags, ErrorText);
	}
	/**
	 * Changes an array, set or map by one element or pair, as "+Member=Value" does in configuration and content: '+' adds it unless an equal one
	 * exists, '.' always adds it, and '-' removes all equal ones.
	 */
	const TCHAR* ImportChangedList(
		const TCHAR* Buffer, void* Value, TCHAR Sign, UObject* OwnerObject, int32 PortFlags, FOutputDevice* ErrorText = nullptr) const;

	void ExportTextItem_Direct(
		FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope = nullptr) const
	{
		// Writes one element. For a fixed array the caller moves both Value and DefaultValue on by
		// ElementSize for each index.
		ExportElement(ValueStr, Value, DefaultValue, Parent, PortFlags, ExportRootScope);
	}
	void ExportTextItem_InContainer(
		FString& ValueStr, const void* Container, const void* DefaultContainer, UObject* Parent, int32 PortFlags, UObject* ExportRootScope = nullptr) const
	{
		// A null DefaultContainer has to arrive as a null default. With the offset added it would
		// look like a valid address.
		ExportElement(ValueStr, ContainerPtrToValuePtr<void>(Container), DefaultContainer ? ContainerPtrToValuePtr<void>(DefaultContainer) : nullptr, Parent,
			PortFlags, ExportRootScope);
	}
	// The part of the import that differs by type. Container properties call it again for their
	// elements with the same Reader, which therefore carries the state that ImportText_Direct
	// receives as separate arguments.
	virtual const TCHAR* ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const = 0;
	virtual void ExportElement(
		FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const = 0;

	/** Adds the object references of a value at this offset to the schema. */
	virtual void AppendReferences(FReferenceSchema& Schema, int32 Offset) const {}
	// Goes together with AppendReferences: a class that adds references to the schema must also
	// return true here. Weak and soft references keep both defaults and so contribute nothing.
	virtual bool ContainsObjectReference() const { return false; }

	/** Returns whether a value can hold instanced objects, of which each new object needs its own copies. */
	virtual bool ContainsInstancedObjectProperty() const { return false; }

	/** Gives the owner its own copies of the instanced objects in the value. DefaultData is the template's value. */
	virtual void InstanceSubobjects(void* Data, const void* DefaultData, UObject* InOwner, FObjectInstancingGraph* InstanceGraph) const {}

protected:
	// The byte offset of element 0 from the start of the container. The address calculations in
	// ContainerPtrToValuePtr rest on it.
	int32 Offset_Internal;

private:
	// Null until the tag is first asked for. It is mutable because GetTag is const and may run on
	// a property that several threads share.
	mutable const FPreparedTag* Tag = nullptr;

	// Reached when GetTag finds no tag. Two threads may both find none, so it has to cope with
	// running in parallel for one property.
	const FPreparedTag& MakeTag() const;
	// Needs access to the protected offset and the private tag, which no public method sets.
	friend FProperty* CreateProperty(FFieldVariant Owner, const ReflectedTypes::FProperty& Table);
};

/** A property whose value is a plain C++ value of type T. */
template<class T, class TBase> class TPropertyWithValue : public TBase
{
public:
	using TBase::TBase;

	// Static, because the type alone tells how to read the value. Nothing checks that Value really
	// holds a T. The result refers into the value and changes with it.
	static const T& GetPropertyValue(const void* Value) { return *static_cast<const T*>(Value); }
	// Assigns to a living T, so the value must have been initialised before.
	static void SetPropertyValue(void* Value, const T& NewValue) { *static_cast<T*>(Value) = NewValue; }
	T GetPropertyValue_InContainer(const void* Container, int32 ArrayIndex = 0) const
	{
		// The base depends on a template parameter, so "this->template" is needed for the compiler
		// to read the following < as the start of template arguments.
		return GetPropertyValue(this->template ContainerPtrToValuePtr<void>(Container, ArrayIndex));
	}
	void SetPropertyValue_InContainer(void* Container, const T& NewValue, int32 ArrayIndex = 0) const
	{
		SetPropertyValue(this->template ContainerPtrToValuePtr<void>(Container, ArrayIndex), NewValue);
	}

	int32 GetMinAlignment() const override { return alignof(T); }
	// Constructs in place. The parentheses matter: T() sets a number to zero, while a plain T
	// would leave it undefined. The leading :: picks the global placement new even if T declares
	// its own.
	void InitializeElement(void* Value) const override { ::new (Value) T(); }
	void DestroyElement(void* Value) const override
	{
		// For numbers the whole body falls away at compile time.
		if constexpr (!std::is_trivially_destructible_v<T>)
		{
			static_cast<T*>(Value)->~T();
		}
	}
	// Uses T's own assignment, so strings copy their contents rather than their pointer.
	void CopySingleValue(void* Dest, const void* Src) const override { *static_cast<T*>(Dest) = *static_cast<const T*>(Src); }
};

/** All whole and floating-point numbers. */
class COREUOBJECT_API FNumericProperty : public FProperty
{
	DECLARE_FIELD(FNumericProperty, FProperty)

public:
	using FProperty::FProperty;

	virtual bool IsInteger() const = 0;
	virtual bool IsFloatingPoint() const { return !IsInteger(); }
	// Null means that the number has no enumeration; FByteProperty is the numeric class that may
	// return one.
	virtual UEnum* GetIntPropertyEnum() const { return nullptr; }

	// These accessors use the widest types, so that a caller can handle a number without knowing
	// its width. Ask IsInteger first, since reading a fraction as a whole number loses part of it.
	virtual int64 GetSignedIntPropertyValue(const void* Data) const = 0;
	virtual uint64 GetUnsignedIntPropertyValue(const void* Data) const = 0;
	virtual double GetFloatingPointPropertyValue(const void* Data) const = 0;
	virtual void SetIntPropertyValue(void* Data, int64 Value) const = 0;
	// The detour through int64 keeps the bits for whole numbers: the largest uint64 becomes -1 and
	// turns back into the largest uint64 when stored in a uint64 property.
	virtual void SetIntPropertyValue(void* Data, uint64 Value) const { SetIntPropertyValue(Data, int64(Value)); }
	virtual void SetFloatingPointPropertyValue(void* Data, double Value) const = 0;

	// Numbers are stored as they lie in memory, so the stored size equals the size in memory.
	// FByteProperty overrides this, because enumeration names vary in length.
	int32 GetFixedSerializedSize() const override { return ElementSize; }
	// Replaces the default, which refuses every foreign type, so that data can survive a change of
	// a member's number type.
	bool SerializeFromMismatchedTag(const FPropertyTag& Tag, FArchive& Ar, void* Value) const override;
};

template<class T> class TNumericProperty : public TPropertyWithValue<T, FNumericProperty>
{
public:
	using TPropertyWithValue<T, FNumericProperty>::TPropertyWithValue;

	bool IsInteger() const override { return std::is_integral_v<T>; }
	// A floating-point T loses its fraction, so 2.9 gives 2. Its value must lie within the range
	// of int64, since C++ leaves the result undefined otherwise.
	int64 GetSignedIntPropertyValue(const void* Data) const override { return int64(*static_cast<const T*>(Data)); }
	uint64 GetUnsignedIntPropertyValue(const void* Data) const override { return uint64(*static_cast<const T*>(Data)); }
	double GetFloatingPointPropertyValue(const void* Data) const override { return double(*static_cast<const T*>(Data)); }
	using FNumericProperty::SetIntPropertyValue;
	// The using declaration above keeps the uint64 overload visible, which this override would
	// otherwise hide. A value that does not fit is cut down rather than clamped: 300 stored in a
	// uint8 becomes 44.
	void SetIntPropertyValue(void* Data, int64 Value) const override { *static_cast<T*>(Data) = T(Value); }
	// A whole T drops the fraction, so 2.9 is stored as 2, and the value must fit into T. A float
	// is rounded to its precision.
	void SetFloatingPointPropertyValue(void* Data, double Value) const override { *static_cast<T*>(Data) = T(Value); }

	FString GetCPPType() const override;
	bool Identical(const void* A, const void* B, uint32 PortFlags) const override
	{
		// A null B compares with zero. The comparison is that of C++, so a NaN differs even from
		// itself, while 0.0 and -0.0 count as equal.
		return *static_cast<const T*>(A) == (B ? *static_cast<const T*>(B) : T(0));
	}
	bool HasValueTypeHash() const override { return true; }
	uint32 GetValueTypeHash(const void* Value) const override;
	void SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const override;
	const TCHAR* ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const override;
	void ExportElement(
		FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const override;
};

// The methods without a body in this header exist for the types listed here. A new number type
// needs a line here and a matching instantiation.
extern template class TNumericProperty<int8>;
extern template class TNumericProperty<int16>;
extern template class TNumericProperty<int32>;
extern template class TNumericProperty<int64>;
extern template class TNumericProperty<uint8>;
extern template class TNumericProperty<uint16>;
extern template class TNumericProperty<uint32>;
extern template class TNumericProperty<uint64>;
extern template class TNumericProperty<float>;
extern template class TNumericProperty<double>;

// Declares a property class for one number type. Super is given as FNumericProperty although the
// C++ base is a TNumericProperty, so the reflected hierarchy does not show the template layer.
#define DECLARE_NUMERIC_PROPERTY(TClass, TCppNumber) \
	class COREUOBJECT_API TClass : public TNumericProperty<TCppNumber> \
	{ \
		DECLARE_FIELD(TClass, FNumericProperty) \
	public: \
		using TNumericProperty<TCppNumber>::TNumericProperty; \
	};

// There is no uint8 in this list, because FByteProperty handles it along with plain enumerations.
DECLARE_NUMERIC_PROPERTY(FInt8Property, int8)
DECLARE_NUMERIC_PROPERTY(FInt16Property, int16)
DECLARE_NUMERIC_PROPERTY(FIntProperty, int32)
DECLARE_NUMERIC_PROPERTY(FInt64Property, int64)
DECLARE_NUMERIC_PROPERTY(FUInt16Property, uint16)
DECLARE_NUMERIC_PROPERTY(FUInt32Property, uint32)
DECLARE_NUMERIC_PROPERTY(FUInt64Property, uint64)
DECLARE_NUMERIC_PROPERTY(FFloatProperty, float)
DECLARE_NUMERIC_PROPERTY(FDoubleProperty, double)

/** A byte, or the value of a plain enumeration, which is then stored by name. */
class COREUOBJECT_API FByteProperty : public TNumericProperty<uint8>
{
	DECLARE_FIELD(FByteProperty, FNumericProperty)

public:
	// Null for an ordinary byte. If it is set, the value is stored by name, which is why the
	// methods for storing and for text are overridden below.
	UEnum* Enum;

	FByteProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table, UEnum* InEnum);

	UEnum* GetIntPropertyEnum() const override { return Enum; }
	// A name has no fixed length, so a byte with an enumeration returns 0 and cannot be treated as
	// one raw byte in bulk.
	int32 GetFixedSerializedSize() const override { return Enum ? 0 : 1; }
	FString GetCPPType() const override;
	// Overridden because the enumeration, if there is one, can matter for the network form too.
	bool NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data, TArray<uint8>* MetaData) const override;
	void SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const override;
	bool SerializeFromMismatchedTag(const FPropertyTag& Tag, FArchive& Ar, void* Value) const override;
	const TCHAR* ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const override;
	void ExportElement(
		FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const override;
};

/** A scoped enumeration of any width. */
class COREUOBJECT_API FEnumProperty : public FProperty
{
	DECLARE_FIELD(FEnumProperty, FProperty)

public:
	FEnumProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table, UEnum* InEnum);
	~FEnumProperty() override;

	UEnum* GetEnum() const { return Enum; }
	FNumericProperty* GetUnderlyingProperty() const { return UnderlyingProp; }

	FString GetCPPType() const override;
	bool SameType(const FProperty* Other) const override;
	// The value is a whole number of 1, 2, 4 or 8 bytes, so its size can serve as its alignment.
	int32 GetMinAlignment() const override { return ElementSize; }
	// UnderlyingProp knows the width and does the work on the raw number; the enumeration is
	// needed where names matter. UnderlyingProp must therefore exist before a value is touched.
	void InitializeElement(void* Value) const override { UnderlyingProp->InitializeElement(Value); }
	void CopySingleValue(void* Dest, const void* Src) const override { UnderlyingProp->CopySingleValue(Dest, Src); }
	// A null B reaches the numeric property, which compares with 0. The empty value of an
	// enumeration is thus the number 0, whichever enumerator has it.
	bool Identical(const void* A, const void* B, uint32 PortFlags) const override { return UnderlyingProp->Identical(A, B, PortFlags); }
	bool HasValueTypeHash() const override { return true; }
	uint32 GetValueTypeHash(const void* Value) const override { return UnderlyingProp->GetValueTypeHash(Value); }
	void SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const override;
	bool NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data, TArray<uint8>* MetaData) const override;
	bool SerializeFromMismatchedTag(const FPropertyTag& Tag, FArchive& Ar, void* Value) const override;
	const TCHAR* ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const override;
	void ExportElement(
		FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const override;

private:
	UEnum* Enum;
	// A numeric property of the enumeration's width. It works on the same address as this property
	// and is not a member of the type in its own right.
	FNumericProperty* UnderlyingProp;
};

/** A bool, or one bit of a bit field. */
class COREUOBJECT_API FBoolProperty : public FProperty
{
	DECLARE_FIELD(FBoolProperty, FProperty)

public:
	FBoolProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table);

	// Any bit within Mask counts as true. With a Mask of 0x04 the byte 0x11 reads as false, and
	// 0x15 as true.
	bool GetPropertyValue(const void* Value) const { return (*static_cast<const uint8*>(Value) & Mask) != 0; }
	void SetPropertyValue(void* Value, bool NewValue) const
	{
		uint8& Byte = *static_cast<uint8*>(Value);
		// Clears the property's own bits, then sets them if needed. With Mask and SetBits both
		// 0x04, setting true turns 0x11 into 0x15, and setting false turns it back, so
		// neighbouring bits survive. A native bool has its whole byte replaced by 1 or 0. The byte
		// is read and written back, so two threads must not change bits in the same byte at once.
		Byte = uint8((Byte & ~Mask) | (NewValue ? SetBits : 0));
	}
	bool GetPropertyValue_InContainer(const void* Container, int32 ArrayIndex = 0) const
	{
		return GetPropertyValue(ContainerPtrToValuePtr<void>(Container, ArrayIndex));
	}
	void SetPropertyValue_InContainer(void* Container, bool NewValue, int32 ArrayIndex = 0) const
	{
		SetPropertyValue(ContainerPtrToValuePtr<void>(Container, ArrayIndex), NewValue);
	}
	// A mask of 0xff means that the property has the whole byte to itself.
	bool IsNativeBool() const { return Mask == 0xff; }

	FString GetCPPType() const override;
	int32 GetMinAlignment() const override { return 1; }
	// For a bit field this resets its own bit and leaves the rest of the byte as it was. Each bit
	// in a byte therefore has to be initialised through its own property.
	void InitializeElement(void* Value) const override { SetPropertyValue(Value, false); }
	// Moves the value bit by bit. Copying the byte would overwrite the other flags packed into it.
	void CopySingleValue(void* Dest, const void* Src) const override { SetPropertyValue(Dest, GetPropertyValue(Src)); }
	void ClearElement(void* Value) const override { SetPropertyValue(Value, false); }
	// A null B counts as false, and the && keeps it from being read. Comparing values rather than
	// bytes ignores differences in neighbouring bits.
	bool Identical(const void* A, const void* B, uint32 PortFlags) const override { return GetPropertyValue(A) == (B && GetPropertyValue(B)); }
	bool HasValueTypeHash() const override { return true; }
	// The hash is 1 for true and 0 for false.
	uint32 GetValueTypeHash(const void* Value) const override { return GetPropertyValue(Value); }
	void SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const override;
	bool NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data, TArray<uint8>* MetaData) const override;
	const TCHAR* ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const override;
	void ExportElement(
		FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const override;

private:
	// The initial values of these two fields describe a native bool. For a bit field both have to
	// be narrowed, and SetBits must lie within Mask, or a stored true would spill into
	// neighbouring bits or read back as false.
	uint8 Mask = 0xff; // the bits that belong to the value
	uint8 SetBits = 1; // the bits that stand for true
};

// Declares a property for a value type that has its own constructor, destructor and assignment,
// which TPropertyWithValue uses. The remaining methods are only declared here, so each class needs
// definitions for them. bHashes decides whether the values may be hashed.
#define DECLARE_TEXT_VALUE_PROPERTY(TClass, TCppValue, bHashes) \
	class COREUOBJECT_API TClass : public TPropertyWithValue<TCppValue, FProperty> \
	{ \
		DECLARE_FIELD(TClass, FProperty) \
	public: \
		using TPropertyWithValue<TCppValue, FProperty>::TPropertyWithValue; \
		FString GetCPPType() const override; \
		bool Identical(const void* A, const void* B, uint32 PortFlags) const override; \
		bool HasValueTypeHash() const override { return bHashes; } \
		uint32 GetValueTypeHash(const void* Value) const override; \
		void SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const override; \
		bool SerializeFromMismatchedTag(const FPropertyTag& Tag, FArchive& Ar, void* Value) const override; \
		const TCHAR* ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const override; \
		void ExportElement( \
			FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const override; \
	};

DECLARE_TEXT_VALUE_PROPERTY(FNameProperty, FName, true)
DECLARE_TEXT_VALUE_PROPERTY(FStrProperty, FString, true)

/** An FText property. It is declared so that this header need not include that of FText. */
class COREUOBJECT_API FTextProperty : public FProperty
{
	DECLARE_FIELD(FTextProperty, FProperty)

public:
	using FProperty::FProperty;

	// Works although FText is only forward declared, because it casts a pointer and returns a
	// reference without needing the type's size.
	static const FText& GetPropertyValue(const void* Value) { return *static_cast<const FText*>(Value); }
	// Declared without a body, because assigning needs the complete FText type.
	static void SetPropertyValue(void* Value, const FText& NewValue);
	const FText& GetPropertyValue_InContainer(const void* Container, int32 ArrayIndex = 0) const
	{
		return GetPropertyValue(ContainerPtrToValuePtr<void>(Container, ArrayIndex));
	}
	void SetPropertyValue_InContainer(void* Container, const FText& NewValue, int32 ArrayIndex = 0) const
	{
		SetPropertyValue(ContainerPtrToValuePtr<void>(Container, ArrayIndex), NewValue);
	}

	FString GetCPPType() const override;
	// This and the following lifetime methods need the size or the members of FText, so they
	// cannot be inline here as they are in TPropertyWithValue.
	int32 GetMinAlignment() const override;
	void InitializeElement(void* Value) const override;
	void DestroyElement(void* Value) const override;
	void CopySingleValue(void* Dest, const void* Src) const override;
	// Text can be compared but not hashed: HasValueTypeHash keeps the default of false.
	bool Identical(const void* A, const void* B, uint32 PortFlags) const override;
	void SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const override;
	bool SerializeFromMismatchedTag(const FPropertyTag& Tag, FArchive& Ar, void* Value) const override;
	const TCHAR* ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const override;
	void ExportElement(
		FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const override;
};

/** The base of all properties that refer to an object: strongly, weakly or by path. */
class COREUOBJECT_API FObjectPropertyBase : public FProperty
{
	DECLARE_FIELD(FObjectPropertyBase, FProperty)

public:
	TTypeReference<UClass> PropertyClass; // The class that the object must have.

	FObjectPropertyBase(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table);

	/** Returns the referenced object if it is in memory. */
	virtual UObject* GetObjectPropertyValue(const void* Value) const = 0;
	// The override in FObjectProperty stores the pointer without asking Accepts. A caller whose
	// object may have the wrong class must ask first.
	virtual void SetObjectPropertyValue(void* Value, UObject* Object) const = 0;
	void SetObjectPropertyValue_InContainer(void* Container, UObject* Object, int32 ArrayIndex = 0) const
	{
		SetObjectPropertyValue(ContainerPtrToValuePtr<void>(Container, ArrayIndex), Object);
	}

	/** Returns whether the object is an allowed value: its class, or for a class reference the class itself, must match. Null is always allowed. */
	virtual bool Accepts(const UObject* Object) const;
	// Describes in words what Accepts allows, so a class that overrides one should override the
	// other, as the two class reference properties do.
	virtual FString DescribeExpected() const;

	bool SameType(const FProperty* Other) const override;
	bool Identical(const void* A, const void* B, uint32 PortFlags) const override;
	// True for strong, weak and soft references alike. Weak and soft ones override
	// GetValueTypeHash, since their values are not plain pointers.
	bool HasValueTypeHash() const override { return true; }
	uint32 GetValueTypeHash(const void* Value) const override;
	void SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const override;
	bool NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data, TArray<uint8>* MetaData) const override;
	const TCHAR* ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const override;
	void ExportElement(
		FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const override;

	/** Returns the object's name as it is written in property text. */
	static FString GetExportPath(const UObject* Object, const UObject* Parent, int32 PortFlags);

	/** Parses an object's name: None, a path, Class'Path', "path", or a name within the owner. Returns null only for a syntax error. */
	static const TCHAR* ReadObjectPath(const TCHAR* Buffer, FString& OutPath, FPropertyTextReader& Reader);
};

/** A strong reference: T* or TObjectPtr<T>. */
class COREUOBJECT_API FObjectProperty : public FObjectPropertyBase
{
	DECLARE_FIELD(FObjectProperty, FObjectPropertyBase)

public:
	using FObjectPropertyBase::FObjectPropertyBase;

	FString GetCPPType() const override;
	int32 GetMinAlignment() const override { return alignof(UObject*); }
	// The value is handled as a bare UObject*, also when the member is a TObjectPtr<T>. This
	// relies on both having the same layout.
	void InitializeElement(void* Value) const override { *static_cast<UObject**>(Value) = nullptr; }
	// Copies the pointer alone. Both values then refer to the same object; instanced objects get
	// their own copies through InstanceSubobjects instead.
	void CopySingleValue(void* Dest, const void* Src) const override { *static_cast<UObject**>(Dest) = *static_cast<UObject* const*>(Src); }
	UObject* GetObjectPropertyValue(const void* Value) const override { return *static_cast<UObject* const*>(Value); }
	// A plain store: there is no check of the class.
	void SetObjectPropertyValue(void* Value, UObject* Object) const override { *static_cast<UObject**>(Value) = Object; }
	void AppendReferences(FReferenceSchema& Schema, int32 Offset) const override;
	bool ContainsObjectReference() const override { return true; }
	// Depends on the member's flag rather than on the class, so it can differ between two
	// references to the same type.
	bool ContainsInstancedObjectProperty() const override { return HasAnyPropertyFlags(CPF_InstancedReference); }
	void InstanceSubobjects(void* Data, const void* DefaultData, UObject* InOwner, FObjectInstancingGraph* InstanceGraph) const override;
	bool SerializeFromMismatchedTag(const FPropertyTag& Tag, FArchive& Ar, void* Value) const override;
};

/** UClass* or TSubclassOf<T>. */
class COREUOBJECT_API FClassProperty : public FObjectProperty
{
	DECLARE_FIELD(FClassProperty, FObjectProperty)

public:
	// Not to be confused with the inherited PropertyClass. That one limits the class of the
	// referenced object, which is a class here, while this one limits what the referenced class
	// derives from.
	TTypeReference<UClass> MetaClass; // the class that a value must derive from

	FClassProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table);
	FString GetCPPType() const override;
	bool SameType(const FProperty* Other) const override;
	bool Accepts(const UObject* Object) const override;
	FString DescribeExpected() const override;
};

// A weak reference to an object. It leaves AppendReferences and ContainsObjectReference at their
// defaults, so it adds nothing to the reference schema and must cope with its object going away.
class COREUOBJECT_API FWeakObjectProperty : public FObjectPropertyBase
{
	DECLARE_FIELD(FWeakObjectProperty, FObjectPropertyBase)

public:
	using FObjectPropertyBase::FObjectPropertyBase;

	FString GetCPPType() const override;
	// The value consists of 32-bit parts. The rule in FProperty would give an 8-byte value an
	// alignment of 8, and offsets worked out from that would not match the C++ layout.
	int32 GetMinAlignment() const override { return alignof(int32); }
	void InitializeElement(void* Value) const override;
	uint32 GetValueTypeHash(const void* Value) const override; // Matches the hash of the typed pointer.
	void CopySingleValue(void* Dest, const void* Src) const override;
	// Can return null although the value was once set, so a null result does not show that the
	// value is empty.
	UObject* GetObjectPropertyValue(const void* Value) const override;
	void SetObjectPropertyValue(void* Value, UObject* Object) const override;
};

/** A soft reference: the path of an object that need not be in memory. */
class COREUOBJECT_API FSoftObjectProperty : public FObjectPropertyBase
{
	DECLARE_FIELD(FSoftObjectProperty, FObjectPropertyBase)

public:
	using FObjectPropertyBase::FObjectPropertyBase;

	FString GetCPPType() const override;
	int32 GetMinAlignment() const override;
	void InitializeElement(void* Value) const override;
	// Needed because the value holds a path, which can own memory. Strong and weak references do
	// without a destroy step.
	void DestroyElement(void* Value) const override;
	void CopySingleValue(void* Dest, const void* Src) const override;
	bool Identical(const void* A, const void* B, uint32 PortFlags) const override;
	uint32 GetValueTypeHash(const void* Value) const override;
	// Null can mean that the value is empty or that the object is not in memory. Code that must
	// tell these apart has to look at the path.
	UObject* GetObjectPropertyValue(const void* Value) const override;
	void SetObjectPropertyValue(void* Value, UObject* Object) const override;
	void SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const override;
	bool NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data, TArray<uint8>* MetaData) const override;
	bool SerializeFromMismatchedTag(const FPropertyTag& Tag, FArchive& Ar, void* Value) const override;
	const TCHAR* ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const override;
	void ExportElement(
		FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const override;
};

// A soft reference to a class. It is to FSoftObjectProperty what FClassProperty is to
// FObjectProperty.
class COREUOBJECT_API FSoftClassProperty : public FSoftObjectProperty
{
	DECLARE_FIELD(FSoftClassProperty, FSoftObjectProperty)

public:
	// The class that the referenced class must derive from. PropertyClass still describes the
	// referenced object, which is itself a class.
	TTypeReference<UClass> MetaClass;

	FSoftClassProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table);
	FString GetCPPType() const override;
	bool SameType(const FProperty* Other) const override;
	bool Accepts(const UObject* Object) const override;
	FString DescribeExpected() const override;
};

/** A TScriptInterface<I>: the object and, if it implements I natively, its interface pointer. */
class COREUOBJECT_API FInterfaceProperty : public FProperty
{
	DECLARE_FIELD(FInterfaceProperty, FProperty)

public:
	TTypeReference<UClass> InterfaceClass;

	FInterfaceProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table);

	// The object and the interface pointer must belong together, so change a value through here
	// rather than by writing the object alone.
	void SetObject(void* Value, UObject* Object) const;

	FString GetCPPType() const override;
	bool SameType(const FProperty* Other) const override;
	int32 GetMinAlignment() const override { return alignof(void*); }
	void InitializeElement(void* Value) const override;
	void CopySingleValue(void* Dest, const void* Src) const override;
	bool Identical(const void* A, const void* B, uint32 PortFlags) const override;
	bool HasValueTypeHash() const override { return true; }
	uint32 GetValueTypeHash(const void* Value) const override;
	void SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const override;
	bool NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data, TArray<uint8>* MetaData) const override;
	const TCHAR* ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const override;
	void ExportElement(
		FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const override;
	void AppendReferences(FReferenceSchema& Schema, int32 Offset) const override;
	// Holds even if the object does not implement the interface natively, because the object
	// itself is still referenced strongly.
	bool ContainsObjectReference() const override { return true; }
};

// A struct held by value. The operations follow what the struct type needs, so most of them have
// to resolve Struct first, which may happen on the first touch of a value.
class COREUOBJECT_API FStructProperty : public FProperty
{
	DECLARE_FIELD(FStructProperty, FProperty)

public:
	TTypeReference<UScriptStruct> Struct;

	FStructProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table);

	FString GetCPPType() const override;
	bool SameType(const FProperty* Other) const override;
	// The size does not tell a struct's alignment: three floats take 12 bytes and need 4, where
	// the rule in FProperty would answer 8.
	int32 GetMinAlignment() const override;
	void InitializeElement(void* Value) const override;
	void DestroyElement(void* Value) const override;
	void CopySingleValue(void* Dest, const void* Src) const override;
	void ClearElement(void* Value) const override;
	bool Identical(const void* A, const void* B, uint32 PortFlags) const override;
	// Depends on the struct type, so ask this before using such a struct as a set element or map
	// key.
	bool HasValueTypeHash() const override;
	uint32 GetValueTypeHash(const void* Value) const override;
	void SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const override;
	bool NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data, TArray<uint8>* MetaData) const override;
	bool SerializeFromMismatchedTag(const FPropertyTag& Tag, FArchive& Ar, void* Value) const override;
	const TCHAR* ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const override;
	void ExportElement(
		FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const override;
	void AppendReferences(FReferenceSchema& Schema, int32 Offset) const override;
	// The answer comes from the struct's members, unlike that of an object reference, which is
	// fixed.
	bool ContainsObjectReference() const override;
	bool ContainsInstancedObjectProperty() const override;
	void InstanceSubobjects(void* Data, const void* DefaultData, UObject* InOwner, FObjectInstancingGraph* InstanceGraph) const override;
};

// A TArray of any element type. The value is the array's header, an FScriptArray, and Inner
// handles the elements, whose memory is separate.
class COREUOBJECT_API FArrayProperty : public FProperty
{
	DECLARE_FIELD(FArrayProperty, FProperty)

public:
	// Describes one element. It belongs to this property, and its ElementSize is the distance
	// between the elements.
	FProperty* Inner;

	FArrayProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table);
	// Deleting through the base pointer is correct because FProperty's destructor is virtual. For
	// nested containers this frees the whole chain.
	~FArrayProperty() override { delete Inner; }

	FString GetCPPType() const override;
	bool SameType(const FProperty* Other) const override;
	// The alignment of the header. That of the elements comes from Inner, which FScriptArrayHelper
	// asks.
	int32 GetMinAlignment() const override { return alignof(FScriptArray); }
	void InitializeElement(void* Value) const override;
	void DestroyElement(void* Value) const override;
	void CopySingleValue(void* Dest, const void* Src) const override;
	bool Identical(const void* A, const void* B, uint32 PortFlags) const override;
	void SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const override;
	bool NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data, TArray<uint8>* MetaData) const override;
	const TCHAR* ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const override;
	void ExportElement(
		FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const override;
	void AppendReferences(FReferenceSchema& Schema, int32 Offset) const override;
	// Judges by the type, not the contents, so an empty array of objects also returns true. Nested
	// containers pass the question inwards until a property answers it directly.
	bool ContainsObjectReference() const override { return Inner->ContainsObjectReference(); }
	bool ContainsInstancedObjectProperty() const override { return Inner->ContainsInstancedObjectProperty(); }
	void InstanceSubobjects(void* Data, const void* DefaultData, UObject* InOwner, FObjectInstancingGraph* InstanceGraph) const override;
};

// A TSet of any element type. Unlike an array it does not override NetSerializeItem, so it gets
// the base behaviour there.
class COREUOBJECT_API FSetProperty : public FProperty
{
	DECLARE_FIELD(FSetProperty, FProperty)

public:
	// Owned and deleted by this property. Its values must be hashable for elements to be found by
	// hash.
	FProperty* ElementProp;
	// Tells where the parts of an element lie in the set's memory. FScriptSetHelper keeps a
	// reference to it rather than a copy.
	FScriptSetLayout SetLayout;

	FSetProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table);
	~FSetProperty() override { delete ElementProp; }

	FString GetCPPType() const override;
	bool SameType(const FProperty* Other) const override;
	int32 GetMinAlignment() const override { return alignof(FScriptSet); }
	void InitializeElement(void* Value) const override;
	void DestroyElement(void* Value) const override;
	void CopySingleValue(void* Dest, const void* Src) const override;
	bool Identical(const void* A, const void* B, uint32 PortFlags) const override;
	void SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const override;
	const TCHAR* ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const override;
	void ExportElement(
		FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const override;
	void AppendReferences(FReferenceSchema& Schema, int32 Offset) const override;
	bool ContainsObjectReference() const override { return ElementProp->ContainsObjectReference(); }
	bool ContainsInstancedObjectProperty() const override { return ElementProp->ContainsInstancedObjectProperty(); }
	void InstanceSubobjects(void* Data, const void* DefaultData, UObject* InOwner, FObjectInstancingGraph* InstanceGraph) const override;
};

// A TMap of any key and value types. Like a set it does not override NetSerializeItem.
class COREUOBJECT_API FMapProperty : public FProperty
{
	DECLARE_FIELD(FMapProperty, FProperty)

public:
	// Both inner properties are owned and deleted here. The key needs a hash; the value does not.
	FProperty* KeyProp;
	FProperty* ValueProp;
	// Holds ValueOffset among other things, the distance from the start of a pair to its value.
	FScriptMapLayout MapLayout;

	FMapProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table);
	~FMapProperty() override
	{
		delete KeyProp;
		delete ValueProp;
	}

	/** Adds one pair, written (Key,Value), to the map. */
	const TCHAR* ImportPair(const TCHAR* Buffer, void* Map, FPropertyTextReader& Reader) const;

	FString GetCPPType() const override;
	bool SameType(const FProperty* Other) const override;
	int32 GetMinAlignment() const override { return alignof(FScriptMap); }
	void InitializeElement(void* Value) const override;
	void DestroyElement(void* Value) const override;
	void CopySingleValue(void* Dest, const void* Src) const override;
	bool Identical(const void* A, const void* B, uint32 PortFlags) const override;
	void SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const override;
	const TCHAR* ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const override;
	void ExportElement(
		FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const override;
	void AppendReferences(FReferenceSchema& Schema, int32 Offset) const override;
	// A reference on either side is enough: a map from names to objects returns true because of
	// its values.
	bool ContainsObjectReference() const override { return KeyProp->ContainsObjectReference() || ValueProp->ContainsObjectReference(); }
	bool ContainsInstancedObjectProperty() const override { return KeyProp->ContainsInstancedObjectProperty() || ValueProp->ContainsInstancedObjectProperty(); }
	void InstanceSubobjects(void* Data, const void* DefaultData, UObject* InOwner, FObjectInstancingGraph* InstanceGraph) const override;
};

/** A TOptional<T>, laid out as the value followed by its "is set" flag. */
class COREUOBJECT_API FOptionalProperty : public FProperty
{
	DECLARE_FIELD(FOptionalProperty, FProperty)

public:
	FProperty* ValueProperty;

	FOptionalProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table);
	~FOptionalProperty() override { delete ValueProperty; }

	// The value starts at offset 0, so the flag lies ElementSize bytes in: for an int32 it is byte
	// 4. Moving either part would break this and the match with TOptional<T>.
	bool IsSet(const void* Value) const { return static_cast<const uint8*>(Value)[ValueProperty->ElementSize] != 0; }

	/** Marks the optional as set and returns its value, which is default-constructed if it was unset. */
	void* MarkSetAndGetInitializedValuePointerToReplace(void* Value) const;
	// After this the value's memory counts as unset, so pointers obtained from it earlier must not
	// be used.
	void MarkUnset(void* Value) const;

	FString GetCPPType() const override;
	bool SameType(const FProperty* Other) const override;
	// The flag is a single byte and needs no alignment of its own, so the value decides.
	int32 GetMinAlignment() const override { return ValueProperty->GetMinAlignment(); }
	void InitializeElement(void* Value) const override;
	void DestroyElement(void* Value) const override;
	void CopySingleValue(void* Dest, const void* Src) const override;
	bool Identical(const void* A, const void* B, uint32 PortFlags) const override;
	void SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const override;
	bool NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data, TArray<uint8>* MetaData) const override;
	const TCHAR* ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const override;
	void ExportElement(
		FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const override;
	void AppendReferences(FReferenceSchema& Schema, int32 Offset) const override;
	// Asks about the type. An unset optional still returns true if its value type can hold
	// references.
	bool ContainsObjectReference() const override { return ValueProperty->ContainsObjectReference(); }
	bool ContainsInstancedObjectProperty() const override { return ValueProperty->ContainsInstancedObjectProperty(); }
	void InstanceSubobjects(void* Data, const void* DefaultData, UObject* InOwner, FObjectInstancingGraph* InstanceGraph) const override;
};

// The overrides that single and multicast delegates have in common. They share no base below
// FProperty, hence a macro. HasValueTypeHash is not among them, so delegates cannot be hashed.
#define DECLARE_DELEGATE_PROPERTY_MEMBERS() \
	FString GetCPPType() const override; \
	bool SameType(const FProperty* Other) const override; \
	int32 GetMinAlignment() const override; \
	void InitializeElement(void* Value) const override; \
	void DestroyElement(void* Value) const override; \
	void CopySingleValue(void* Dest, const void* Src) const override; \
	bool Identical(const void* A, const void* B, uint32 PortFlags) const override; \
	void SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const override; \
	const TCHAR* ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const override; \
	void ExportElement(FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) \
		const override;

/** A dynamic delegate: an object and the name of its function. */
class COREUOBJECT_API FDelegateProperty : public FProperty
{
	DECLARE_FIELD(FDelegateProperty, FProperty)

public:
	TTypeReference<UFunction> SignatureFunction;

	FDelegateProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table);
	DECLARE_DELEGATE_PROPERTY_MEMBERS()
};

// A delegate that can hold many bindings. It repeats SignatureFunction, since it does not derive
// from FDelegateProperty.
class COREUOBJECT_API FMulticastDelegateProperty : public FProperty
{
	DECLARE_FIELD(FMulticastDelegateProperty, FProperty)

public:
	TTypeReference<UFunction> SignatureFunction;

	FMulticastDelegateProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table);
	DECLARE_DELEGATE_PROPERTY_MEMBERS()
};

// Adds no behaviour, only a class of its own, so that GetClass and with it GetID give a different
// name from the base's.
class COREUOBJECT_API FMulticastInlineDelegateProperty : public FMulticastDelegateProperty
{
	DECLARE_FIELD(FMulticastInlineDelegateProperty, FMulticastDelegateProperty)

public:
	using FMulticastDelegateProperty::FMulticastDelegateProperty;
};

/** Creates the property that a generated table entry describes. */
COREUOBJECT_API FProperty* CreateProperty(FFieldVariant Owner, const ReflectedTypes::FProperty& Table);

/** Creates all properties of a type, in order, and links them before those of its base, which must already be linked. */
COREUOBJECT_API void CreateProperties(UStruct* Owner, const ReflectedTypes::FProperty* Tables, int32 NumTables);

// ---------------------------------------------------------------------------------------------------------------------
// Containers without their C++ type

/** An array of any element type. */
class COREUOBJECT_API FScriptArrayHelper
{
public:
	// Takes a const pointer so that it also serves for reading, and then casts const away. The
	// caller must be allowed to change the array before using a method that does. InArray must not
	// be null, as Num() reads it at once. The helper does not own the array.
	FScriptArrayHelper(const FArrayProperty* InProperty, const void* InArray)
		: InnerProperty(InProperty->Inner)
		, Array(static_cast<FScriptArray*>(const_cast<void*>(InArray)))
		, ElementSize(InnerProperty->ElementSize)
		, ElementAlignment(InnerProperty->GetMinAlignment())
	{}

	int32 Num() const { return Array->Num(); }
	bool IsValidIndex(int32 Index) const { return Index >= 0 && Index < Num(); }
	// The index is widened before the multiplication: index 600000000 with 8-byte elements gives
	// 4800000000, which would overflow 32 bits. The index is not checked; use IsValidIndex for
	// that. Growing the array can move the elements, so fetch the pointer again afterwards.
	uint8* GetRawPtr(int32 Index = 0) const { return static_cast<uint8*>(Array->GetData()) + SIZE_T(Index) * ElementSize; }
	uint8* GetElementPtr(int32 Index = 0) const { return GetRawPtr(Index); }

	void Resize(int32 Count);
	int32 AddValue(); // Adds a default value and returns its index.
	int32 AddValues(int32 Count);
	// Moves the elements from Index onwards out of the way, so earlier indices stay valid while
	// later ones shift by Count.
	void InsertValues(int32 Index, int32 Count = 1);
	// The elements behind the gap move down. When removing several in a loop, go from the last
	// index to the first, so that the remaining indices stay right.
	void RemoveValues(int32 Index, int32 Count = 1);
	void EmptyValues(int32 Slack = 0);

	// Must stay declared before the private fields. Members are initialised in the order of
	// declaration, and ElementSize and ElementAlignment are read from this one.
	const FProperty* const InnerProperty;

private:
	FScriptArray* Array;
	int32 ElementSize;
	uint32 ElementAlignment;
};

/** A set of any element type. Elements lie at indices that may have gaps. */
class COREUOBJECT_API FScriptSetHelper
{
public:
	// Binds to a set owned by someone else. The property must outlive the helper, since the layout
	// is kept by reference.
	FScriptSetHelper(const FSetProperty* InProperty, const void* InSet)
		: ElementProp(InProperty->ElementProp)
		, Set(static_cast<FScriptSet*>(const_cast<void*>(InSet)))
		, SetLayout(InProperty->SetLayout)
	{}

	int32 Num() const { return Set->Num(); }
	// The upper bound for a loop over indices, which can exceed Num(). If the middle one of three
	// elements is removed, Num() is 2 but the valid indices are 0 and 2, so loop up to this bound
	// and test IsValidIndex each time.
	int32 GetMaxIndex() const { return Set->GetMaxIndex(); }
	bool IsValidIndex(int32 Index) const { return Set->IsValidIndex(Index); }
	// Requires a valid index; at a gap there is no living element to read.
	uint8* GetElementPtr(int32 Index) const { return static_cast<uint8*>(Set->GetData(Index, SetLayout)); }

	void AddElement(const void* Element); // Adds a copy, unless an equal element exists.
	int32 FindElementIndex(const void* Element) const;
	void RemoveAt(int32 Index, int32 Count = 1);
	void EmptyElements(int32 Slack = 0);
	// Needed after elements were changed in place through GetElementPtr. Their hashes no longer
	// match their buckets, and lookups would miss them.
	void Rehash();

	FProperty* const ElementProp;

private:
	FScriptSet* Set;
	// A reference into the property, which must therefore live longer than the helper.
	const FScriptSetLayout& SetLayout;
};

/** A map of any key and value types. Pairs lie at indices that may have gaps. */
class COREUOBJECT_API FScriptMapHelper
{
public:
	// As with the set helper, neither the map nor the layout is owned, and the const cast lets one
	// helper serve for reading and changing.
	FScriptMapHelper(const FMapProperty* InProperty, const void* InMap)
		: KeyProp(InProperty->KeyProp)
		, ValueProp(InProperty->ValueProp)
		, Map(static_cast<FScriptMap*>(const_cast<void*>(InMap)))
		, MapLayout(InProperty->MapLayout)
	{}

	int32 Num() const { return Map->Num(); }
	// Loop up to this bound, not to Num(), and skip the gaps with IsValidIndex.
	int32 GetMaxIndex() const { return Map->GetMaxIndex(); }
	bool IsValidIndex(int32 Index) const { return Map->IsValidIndex(Index); }
	uint8* GetPairPtr(int32 Index) const { return static_cast<uint8*>(Map->GetData(Index, MapLayout)); }
	// The key comes first in the pair, so both have the same address.
	uint8* GetKeyPtr(int32 Index) const { return GetPairPtr(Index); }
	// The value does not always follow the key directly: an int32 key with a value that needs
	// alignment 8 leaves a gap of 4 bytes, so the value starts at 8.
	uint8* GetValuePtr(int32 Index) const { return GetPairPtr(Index) + MapLayout.ValueOffset; }

	void AddPair(const void* Key, const void* Value); // replaces the value of an equal key
	int32 FindMapIndexWithKey(const void* Key) const;
	// Despite its name it takes the key, not a hash.
	uint8* FindValueFromHash(const void* Key) const; // null if the key is not there
	// Adding a pair can move the others, so value pointers fetched before this call must be
	// fetched again.
	uint8* FindOrAdd(const void* Key); // Returns the value, adding a default one if the key is new.
	void RemoveAt(int32 Index, int32 Count = 1);
	void EmptyValues(int32 Slack = 0);
	// Needed after keys were changed in place. Changes to values alone do not require it, as only
	// keys are hashed.
	void Rehash();

	FProperty* const KeyProp;
	FProperty* const ValueProp;

private:
	FScriptMap* Map;
	const FScriptMapLayout& MapLayout;
};

// ---------------------------------------------------------------------------------------------------------------------
// Walking the members of a type

namespace EFieldIterationFlags
{
	enum Type : uint8
	{
		None = 0,
		IncludeSuper = 1,
		Default = IncludeSuper
	};
}

/** Iterates over the fields of a type, from the most derived class to the base, in declaration order. T is a property class or UFunction. */
template<class T> class TFieldIterator
{
	// A type keeps properties and functions in two separate lists with different base classes. T
	// decides at compile time which list is walked and of what type Field is.
	static constexpr bool bWalksProperties = std::is_base_of_v<FField, T>;
	using TField = std::conditional_t<bWalksProperties, FField, UField>;

public:
	// InStruct may be null; the iterator then starts at its end.
	explicit TFieldIterator(const UStruct* InStruct, EFieldIterationFlags::Type InFlags = EFieldIterationFlags::Default)
		: Struct(InStruct)
		, bIncludeSuper(InFlags & EFieldIterationFlags::IncludeSuper)
	{
		// Struct is already set here, which First() depends on. The first field need not be a T,
		// so the search below has to run before the iterator can be used.
		Field = Struct ? First() : nullptr;
		SkipToMatch();
	}

	explicit operator bool() const { return Field != nullptr; }
	bool operator!() const { return !Field; }
	// Compares the field alone. An iterator that ran out has a null field and so equals any other
	// that has ended, whichever type it started from.
	bool operator==(const TFieldIterator& Other) const { return Field == Other.Field; }
	bool operator!=(const TFieldIterator& Other) const { return Field != Other.Field; }
	// The downcast is valid because SkipToMatch stops only at fields that match T. At the end it
	// returns null.
	T* operator*() const { return static_cast<T*>(Field); }
	T* operator->() const { return static_cast<T*>(Field); }
	// The type that declares the current field. It changes to a base as the walk goes up, and is
	// null at the end.
	const UStruct* GetStruct() const { return Struct; }

	void operator++()
	{
		// Reads the current field, so the iterator must not be at its end.
		Field = Field->Next;
		SkipToMatch();
	}

private:
	TField* First() const
	{
		if constexpr (bWalksProperties)
		{
			return Struct->ChildProperties;
		}
		else
		{
			return Struct->Children;
		}
	}

	// Accepts classes derived from T too, so an iterator over FNumericProperty also yields
	// FIntProperty members.
	static bool Matches(TField* Field)
	{
		if constexpr (bWalksProperties)
		{
			return Field->template IsA<T>();
		}
		else
		{
			return Field->IsA(T::StaticClass());
		}
	}

	void SkipToMatch()
	{
		// Leaves either with a matching field or with both Struct and Field null. With T as
		// FIntProperty, a class with an int and a string, and a base with an int, the walk yields
		// the first int, passes the string, moves to the base and yields its int.
		while (Struct)
		{
			// Continues from the current field rather than from the head of the list, so that
			// operator++ does not return to fields already seen.
			for (; Field; Field = Field->Next)
			{
				if (Matches(Field))
				{
					return;
				}
			}
			// Without IncludeSuper the null ends the outer loop after the first type. A type
			// without fields is simply passed over.
			Struct = bIncludeSuper ? Struct->GetSuperStruct() : nullptr;
			Field = Struct ? First() : nullptr;
		}
	}

	const UStruct* Struct;
	TField* Field;
	bool bIncludeSuper;
};

/** For range-based loops over the fields of a type. */
template<class T> class TFieldRange
{
public:
	// Building End from a null struct gives an iterator with a null field, which is what Begin
	// turns into once it runs out.
	explicit TFieldRange(const UStruct* InStruct, EFieldIterationFlags::Type InFlags = EFieldIterationFlags::Default)
		: Begin(InStruct, InFlags)
		, End(nullptr)
	{}
	// Returns a copy, so the range can be walked more than once.
	TFieldIterator<T> begin() const { return Begin; }
	TFieldIterator<T> end() const { return End; }

private:
	TFieldIterator<T> Begin;
	TFieldIterator<T> End;
};

/** Finds the field of this name in the type or its bases, if it is a T. */
template<class T> T* FindFProperty(const UStruct* Owner, const FName& Name)
{
	// Goes from the derived type to its bases, so the most derived match wins. The iterator yields
	// only fields of type T: one with the right name but another type is passed over and the
	// search goes on in the bases. A null Owner gives null.
	for (TFieldIterator<T> It(Owner); It; ++It)
	{
		if (It->GetFName() == Name)
		{
			return *It;
		}
	}
	return nullptr;
}

// Converts the text once, so that the loop compares names rather than strings. For repeated
// lookups, keep an FName and call the other overload.
template<class T> T* FindFProperty(const UStruct* Owner, const TCHAR* Name) { return FindFProperty<T>(Owner, FName(Name)); }
