/*
 * Lets reflection code handle values of a C++ struct through untyped pointers. Compile-time traits
 * say which operations a struct provides; TCppStructOps turns them into a set of run-time flags
 * and into virtual functions that cast the pointer and call the struct's own code. Branches for
 * operations a struct does not declare are discarded at compile time, so it need not have those
 * methods. Callers look at the flags or the returned bool to know when to fall back to handling
 * the members.
 */
#pragma once

#include "CoreTypes.h"
#include <concepts>
#include <new>
#include <type_traits>
#include <utility>

// Declarations are enough here, as these types appear only as pointers and references.
class FArchive;
class FOutputDevice;
class FReferenceCollector;
class FString;
class UObject;
class UPackageMap;
struct FNetDeltaSerializeInfo;
struct FPropertyTag;

/** Declares which operations a struct implements itself instead of member by member. A struct's traits override the flags that apply to it. */
template<class CPPSTRUCT> struct TStructOpsTypeTraitsBase2
{
	// A specialization of TStructOpsTypeTraits replaces a flag by declaring an enumerator of the
	// same name, which hides this one. Flags it does not mention keep these defaults if it derives
	// from this base.
	enum
	{
		WithZeroConstructor = false, // all bytes zero is a valid default value
		WithNoInitConstructor = false,
		WithNoDestructor = false,
		// Derived from the type: a struct of two floats is trivially copyable and gets false,
		// while one with a member that has its own copy constructor gets true.
		WithCopy = !std::is_trivially_copyable_v<CPPSTRUCT>, // operator=
		WithIdenticalViaEquality = false, // operator==
		WithIdentical = false, // bool Identical(const T* Other, uint32 PortFlags) const
		WithExportTextItem =
			false, // bool ExportTextItem(FString& ValueStr, T const& DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const
		WithImportTextItem = false, // bool ImportTextItem(const TCHAR*& Buffer, int32 PortFlags, UObject* Parent, FOutputDevice* ErrorText)
		WithAddStructReferencedObjects = false, // void AddStructReferencedObjects(FReferenceCollector& Collector)
		WithSerializer = false, // bool Serialize(FArchive& Ar): false leaves it to the members
		WithStructuredSerializer = false,
		WithPostSerialize = false, // void PostSerialize(const FArchive& Ar)
		WithNetSerializer = false, // bool NetSerialize(FArchive& Ar, UPackageMap* Map, bool& bOutSuccess)
		WithNetDeltaSerializer = false, // bool NetDeltaSerialize(FNetDeltaSerializeInfo& DeltaParms)
		WithNetSharedSerialization = false,
		WithSerializeFromMismatchedTag = false, // bool SerializeFromMismatchedTag(const FPropertyTag& Tag, FArchive& Ar)
		WithStructuredSerializeFromMismatchedTag = false,
		WithPostScriptConstruct = false,
		WithPureVirtual = false,
	};
};

// The template to specialize for a struct. Left alone, it yields the defaults.
template<class CPPSTRUCT> struct TStructOpsTypeTraits : public TStructOpsTypeTraitsBase2<CPPSTRUCT>
{};

/** The C++ operations of a reflected struct, working on untyped pointers to its values. */
struct COREUOBJECT_API ICppStructOps
{
	// The traits as run-time values, for callers that hold only an ICppStructOps and cannot name
	// the struct type.
	struct FCapabilities
	{
		bool HasZeroConstructor = false;
		bool HasDestructor = false;
		bool HasCopy = false;
		bool HasIdentical = false;
		bool HasExportTextItem = false;
		bool HasImportTextItem = false;
		bool HasAddStructReferencedObjects = false;
		bool HasSerializer = false;
		bool HasPostSerialize = false;
		bool HasNetSerializer = false;
		bool HasNetDeltaSerializer = false;
		bool HasNetSharedSerialization = false;
		bool HasSerializeFromMismatchedTag = false;
		bool HasGetTypeHash = false;
		bool IsPlainOldData = false;
	};

	ICppStructOps(int32 InSize, int32 InAlignment, const FCapabilities& InCapabilities)
		: Capabilities(InCapabilities)
		, Size(InSize)
		, Alignment(InAlignment)
	{}
	virtual ~ICppStructOps();

	const FCapabilities& GetCapabilities() const { return Capabilities; }
	int32 GetSize() const { return Size; }

	bool HasZeroConstructor() const { return Capabilities.HasZeroConstructor; }
	bool HasDestructor() const { return Capabilities.HasDestructor; }
	bool HasCopy() const { return Capabilities.HasCopy; }
	bool HasIdentical() const { return Capabilities.HasIdentical; }
	bool HasExportTextItem() const { return Capabilities.HasExportTextItem; }
	bool HasImportTextItem() const { return Capabilities.HasImportTextItem; }
	bool HasAddStructReferencedObjects() const { return Capabilities.HasAddStructReferencedObjects; }
	bool HasSerializer() const { return Capabilities.HasSerializer; }
	bool HasPostSerialize() const { return Capabilities.HasPostSerialize; }
	bool HasNetSerializer() const { return Capabilities.HasNetSerializer; }
	bool HasNetDeltaSerializer() const { return Capabilities.HasNetDeltaSerializer; }
	bool HasNetSharedSerialization() const { return Capabilities.HasNetSharedSerialization; }
	bool HasSerializeFromMismatchedTag() const { return Capabilities.HasSerializeFromMismatchedTag; }
	bool HasGetTypeHash() const { return Capabilities.HasGetTypeHash; }
	bool IsPlainOldData() const { return Capabilities.IsPlainOldData; }

	/** Constructs one default value in raw memory. */
	virtual void Construct(void* Dest) = 0;
	// Ends the life of one value but does not free its memory, which stays with the caller.
	virtual void Destruct(void* Dest) = 0;

	/** Each of the following returns false, and does nothing, if the structure lacks the capability. */
	virtual bool Copy(void* Dest, const void* Src, int32 ArrayDim) = 0;
	// The returned bool says whether a comparison took place, and bOutResult holds its answer.
	// When false is returned, bOutResult has not been written and must not be read.
	virtual bool Identical(const void* A, const void* B, uint32 PortFlags, bool& bOutResult) = 0;
	virtual bool ExportTextItem(
		FString& ValueStr, const void* PropertyValue, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) = 0;
	virtual bool ImportTextItem(const TCHAR*& Buffer, void* Data, int32 PortFlags, UObject* OwnerObject, FOutputDevice* ErrorText) = 0;
	virtual bool Serialize(FArchive& Ar, void* Data) = 0;
	virtual void PostSerialize(const FArchive& Ar, void* Data) = 0;
	virtual bool NetSerialize(FArchive& Ar, UPackageMap* Map, bool& bOutSuccess, void* Data) = 0;
	virtual bool NetDeltaSerialize(FNetDeltaSerializeInfo& DeltaParms, void* Data) = 0;
	virtual bool SerializeFromMismatchedTag(const FPropertyTag& Tag, FArchive& Ar, void* Data) = 0;
	virtual void AddStructReferencedObjects(void* Data, FReferenceCollector& Collector) = 0;
	virtual uint32 GetStructTypeHash(const void* Src) = 0;

private:
	const FCapabilities Capabilities;
	const int32 Size;
	const int32 Alignment;
};

/** ICppStructOps of one structure, made from its traits. */
template<class CPPSTRUCT> struct TCppStructOps final : public ICppStructOps
{
	using TTraits = TStructOpsTypeTraits<CPPSTRUCT>;
	// Found by looking for a callable GetTypeHash, including a friend defined inside the struct,
	// so no trait has to be set. FSoftObjectPath qualifies through its friend function.
	static constexpr bool bHasTypeHash = requires(const CPPSTRUCT& Value) { GetTypeHash(Value); };

	TCppStructOps()
		: ICppStructOps(sizeof(CPPSTRUCT), alignof(CPPSTRUCT), MakeCapabilities())
	{}

	static constexpr FCapabilities MakeCapabilities()
	{
		FCapabilities Result;
		Result.HasZeroConstructor = TTraits::WithZeroConstructor;
		// Either reason is enough to report no destructor: the trait says so, or the type has
		// nothing to destroy, as with a struct of plain integers.
		Result.HasDestructor = !TTraits::WithNoDestructor && !std::is_trivially_destructible_v<CPPSTRUCT>;
		Result.HasCopy = TTraits::WithCopy;
		// One flag covers both ways of comparing; Identical below picks between them.
		Result.HasIdentical = TTraits::WithIdentical || TTraits::WithIdenticalViaEquality;
		Result.HasExportTextItem = TTraits::WithExportTextItem;
		Result.HasImportTextItem = TTraits::WithImportTextItem;
		Result.HasAddStructReferencedObjects = TTraits::WithAddStructReferencedObjects;
		Result.HasSerializer = TTraits::WithSerializer || TTraits::WithStructuredSerializer;
		Result.HasPostSerialize = TTraits::WithPostSerialize;
		Result.HasNetSerializer = TTraits::WithNetSerializer;
		Result.HasNetDeltaSerializer = TTraits::WithNetDeltaSerializer;
		Result.HasNetSharedSerialization = TTraits::WithNetSharedSerialization;
		Result.HasSerializeFromMismatchedTag = TTraits::WithSerializeFromMismatchedTag || TTraits::WithStructuredSerializeFromMismatchedTag;
		Result.HasGetTypeHash = bHasTypeHash;
		// Says that the bytes can be copied and dropped without running code. It does not promise
		// that zero bytes are a valid default; that is HasZeroConstructor.
		Result.IsPlainOldData = std::is_trivially_copyable_v<CPPSTRUCT> && std::is_trivially_destructible_v<CPPSTRUCT>;
		return Result;
	}

	// An abstract struct cannot be created, so Dest is left untouched. Otherwise the empty
	// parentheses zero the members of a struct without a constructor of its own, and a struct that
	// has no default constructor must accept ForceInit. The global placement new bypasses any
	// operator new the struct declares.
	void Construct(void* Dest) override
	{
		if constexpr (std::is_abstract_v<CPPSTRUCT>)
		{
		}
		else if constexpr (std::is_default_constructible_v<CPPSTRUCT>)
		{
			::new (Dest) CPPSTRUCT();
		}
		else
		{
			::new (Dest) CPPSTRUCT(ForceInit);
		}
	}

	// Runs whatever HasDestructor says; for a trivially destructible struct the call has no
	// effect.
	void Destruct(void* Dest) override { static_cast<CPPSTRUCT*>(Dest)->~CPPSTRUCT(); }

	bool Copy(void* Dest, const void* Src, int32 ArrayDim) override
	{
		// The second test lets a struct whose assignment is deleted still compile; its Copy then
		// returns false.
		if constexpr (TTraits::WithCopy && std::is_copy_assignable_v<CPPSTRUCT>)
		{
			// Assignment needs live objects, so Dest must already hold ArrayDim constructed
			// values. With ArrayDim 3, elements 0, 1 and 2 are assigned; with 0, nothing is copied
			// and the result is still true.
			for (int32 Index = 0; Index < ArrayDim; ++Index)
			{
				static_cast<CPPSTRUCT*>(Dest)[Index] = static_cast<const CPPSTRUCT*>(Src)[Index];
			}
			return true;
		}
		return false;
	}

	bool Identical(const void* A, const void* B, uint32 PortFlags, bool& bOutResult) override
	{
		// The struct's own Identical comes first if both traits are set, since it also receives
		// PortFlags, which operator== cannot take.
		if constexpr (TTraits::WithIdentical)
		{
			bOutResult = static_cast<const CPPSTRUCT*>(A)->Identical(static_cast<const CPPSTRUCT*>(B), PortFlags);
			return true;
		}
		else if constexpr (TTraits::WithIdenticalViaEquality)
		{
			bOutResult = *static_cast<const CPPSTRUCT*>(A) == *static_cast<const CPPSTRUCT*>(B);
			return true;
		}
		return false;
	}

	bool ExportTextItem(
		FString& ValueStr, const void* PropertyValue, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) override
	{
		if constexpr (TTraits::WithExportTextItem)
		{
			const CPPSTRUCT& Value = *static_cast<const CPPSTRUCT*>(PropertyValue);
			// The method takes its default by reference, so a null default cannot be passed on.
			// The value then stands in as its own default, and a method that compares the two
			// finds no difference.
			return Value.ExportTextItem(ValueStr, DefaultValue ? *static_cast<const CPPSTRUCT*>(DefaultValue) : Value, Parent, PortFlags, ExportRootScope);
		}
		return false;
	}

	bool ImportTextItem(const TCHAR*& Buffer, void* Data, int32 PortFlags, UObject* OwnerObject, FOutputDevice* ErrorText) override
	{
		if constexpr (TTraits::WithImportTextItem)
		{
			// Buffer is a reference to the caller's pointer, so the method can move it past the
			// text it has read.
			return static_cast<CPPSTRUCT*>(Data)->ImportTextItem(Buffer, PortFlags, OwnerObject, ErrorText);
		}
		return false;
	}

	bool Serialize(FArchive& Ar, void* Data) override
	{
		if constexpr (TTraits::WithSerializer)
		{
			CPPSTRUCT& Value = *static_cast<CPPSTRUCT*>(Data);
			// Three forms are accepted, tried in this order: a Serialize returning exactly bool, a
			// Serialize returning anything else, and operator<<. FSoftObjectPath declares the
			// first.
			if constexpr (requires {
							  { Value.Serialize(Ar) } -> std::same_as<bool>;
						  })
			{
				// The struct's answer is passed on, so it can still return false and leave the
				// work to the members.
				return Value.Serialize(Ar);
			}
			else if constexpr (requires { Value.Serialize(Ar); })
			{
				// There is no bool to pass on, so the value counts as handled.
				Value.Serialize(Ar);
				return true;
			}
			else
			{
				Ar << Value;
				return true;
			}
		}
		return false;
	}

	void PostSerialize(const FArchive& Ar, void* Data) override
	{
		if constexpr (TTraits::WithPostSerialize)
		{
			static_cast<CPPSTRUCT*>(Data)->PostSerialize(Ar);
		}
	}

	bool NetSerialize(FArchive& Ar, UPackageMap* Map, bool& bOutSuccess, void* Data) override
	{
		if constexpr (TTraits::WithNetSerializer)
		{
			// Two results come back: the returned bool and bOutSuccess, which the struct fills in.
			// Without the trait bOutSuccess is left as it was, so callers should set it
			// beforehand.
			return static_cast<CPPSTRUCT*>(Data)->NetSerialize(Ar, Map, bOutSuccess);
		}
		return false;
	}

	bool NetDeltaSerialize(FNetDeltaSerializeInfo& DeltaParms, void* Data) override
	{
		if constexpr (TTraits::WithNetDeltaSerializer)
		{
			return static_cast<CPPSTRUCT*>(Data)->NetDeltaSerialize(DeltaParms);
		}
		return false;
	}

	bool SerializeFromMismatchedTag(const FPropertyTag& Tag, FArchive& Ar, void* Data) override
	{
		if constexpr (TTraits::WithSerializeFromMismatchedTag)
		{
			// Called for data saved under another type. FSoftObjectPath, for example, can take in
			// a value saved as a string or an object reference.
			return static_cast<CPPSTRUCT*>(Data)->SerializeFromMismatchedTag(Tag, Ar);
		}
		return false;
	}

	void AddStructReferencedObjects(void* Data, FReferenceCollector& Collector) override
	{
		if constexpr (TTraits::WithAddStructReferencedObjects)
		{
			static_cast<CPPSTRUCT*>(Data)->AddStructReferencedObjects(Collector);
		}
	}

	uint32 GetStructTypeHash(const void* Src) override
	{
		if constexpr (bHasTypeHash)
		{
			return GetTypeHash(*static_cast<const CPPSTRUCT*>(Src));
		}
		// Zero can also be a real hash, so HasGetTypeHash is the way to tell whether the struct
		// can be hashed.
		return 0;
	}
};
