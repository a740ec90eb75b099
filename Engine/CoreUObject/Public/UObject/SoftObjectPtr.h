/*
 * Refers to objects and classes by path, so that holding a reference neither loads the target nor
 * keeps it alive. The untyped pointer combines the path, which is the identity, with a weak
 * pointer that only caches the object found. The typed templates share a base around that pointer
 * and check the type when the target is fetched, not when a path is stored. Equality between
 * references and hashing use the path alone, so they do not change when the target is loaded or
 * unloaded.
 */
#pragma once

#include "Serialization/Archive.h"
#include "Templates/Casts.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "UObject/SoftObjectPath.h"
#include "UObject/WeakObjectPtr.h"

/** Refers to an object by its path, and remembers the object once it was found. */
struct COREUOBJECT_API FSoftObjectPtr
{
	FSoftObjectPtr() = default;
	FSoftObjectPtr(TYPE_OF_NULLPTR) {}
	explicit FSoftObjectPtr(const FSoftObjectPath& Path)
		: ObjectID(Path)
	{}
	explicit FSoftObjectPtr(const UObject* Object)
		: WeakPtr(Object)
		, ObjectID(Object)
	{}

	FSoftObjectPtr& operator=(const FSoftObjectPath& Path)
	{
		/* The cached object belongs to the old path. Kept, it could be returned for a path that
		   names something else. */
		WeakPtr.Reset();
		ObjectID = Path;
		return *this;
	}
	FSoftObjectPtr& operator=(const UObject* Object)
	{
		/* Cache and path are both taken from the same object, so they agree from the start. Null
		   clears the cache as well. */
		WeakPtr = Object;
		ObjectID = FSoftObjectPath(Object);
		return *this;
	}

	/** Returns the object if it is in memory, otherwise null. */
	UObject* Get() const;
	/** Returns the object, loading it if necessary. */
	UObject* LoadSynchronous() const;

	const FSoftObjectPath& ToSoftObjectPath() const { return ObjectID; }
	const FSoftObjectPath& GetUniqueID() const { return ObjectID; }
	FSoftObjectPath& GetUniqueID() { return ObjectID; }
	FString ToString() const { return ObjectID.ToString(); }
	FString GetLongPackageName() const { return ObjectID.GetLongPackageName(); }
	FString GetAssetName() const { return ObjectID.GetAssetName(); }

	bool IsValid() const { return Get() != nullptr; }
	/** Returns whether the path is set but its object is not in memory. */
	bool IsPending() const { return !IsNull() && !Get(); }
	/* Concerns the cached weak pointer only and says nothing about whether the path is set; IsNull
	   answers that. */
	bool IsStale() const { return WeakPtr.IsStale(); }
	bool IsNull() const { return ObjectID.IsNull(); }
	void Reset()
	{
		WeakPtr.Reset();
		ObjectID.Reset();
	}

	bool operator==(const FSoftObjectPtr& Other) const { return ObjectID == Other.ObjectID; }
	friend uint32 GetTypeHash(const FSoftObjectPtr& Value) { return GetTypeHash(Value.ObjectID); }

private:
	/* Mutable because the const lookups remember the object they find. It takes no part in
	   equality or hashing. */
	mutable FWeakObjectPtr WeakPtr;
	FSoftObjectPath ObjectID;
};

/** The base class shared by all typed soft references. */
class FTypedSoftPtrBase
{
public:
	const FSoftObjectPath& ToSoftObjectPath() const { return Ptr.ToSoftObjectPath(); }
	const FSoftObjectPath& GetUniqueID() const { return Ptr.GetUniqueID(); }
	FString ToString() const { return Ptr.ToString(); }
	FString GetLongPackageName() const { return Ptr.GetLongPackageName(); }
	FString GetAssetName() const { return Ptr.GetAssetName(); }

	bool IsPending() const { return Ptr.IsPending(); }
	bool IsStale() const { return Ptr.IsStale(); }
	bool IsNull() const { return Ptr.IsNull(); }
	void Reset() { Ptr.Reset(); }

protected:
	FTypedSoftPtrBase() = default;
	/* The type of Source selects the constructor of FSoftObjectPtr: a path leaves the cache empty,
	   an object fills both members, and another FSoftObjectPtr is copied whole. */
	template<class SourceType>
	explicit FTypedSoftPtrBase(const SourceType& Source)
		: Ptr(Source)
	{}

	FSoftObjectPtr Ptr;
};

/* A soft reference whose target is seen as a T. A path can name an object of another type; it is
   stored all the same and shows up as null in Get. */
template<class T = UObject> struct TSoftObjectPtr : public FTypedSoftPtrBase
{
	using ElementType = T;

	TSoftObjectPtr() = default;
	TSoftObjectPtr(TYPE_OF_NULLPTR) {}
	/* Allows conversion from a derived to a base type only. It passes on the path without the
	   cache, so the new reference has to find the object itself. */
	template<class U, std::enable_if_t<std::is_convertible_v<U*, T*>, int> = 0>
	TSoftObjectPtr(const TSoftObjectPtr<U>& Other)
		: FTypedSoftPtrBase(Other.ToSoftObjectPath())
	{}
	/* The cast fixes the type that the base constructor deduces, so each U ends up in the
	   constructor for const UObject*. */
	template<class U, std::enable_if_t<std::is_convertible_v<U*, T*>, int> = 0>
	TSoftObjectPtr(U* Object)
		: FTypedSoftPtrBase((const UObject*)Object)
	{}
	template<class U, std::enable_if_t<std::is_convertible_v<U*, T*>, int> = 0>
	TSoftObjectPtr(const TObjectPtr<U>& Object)
		: FTypedSoftPtrBase((const UObject*)Object.Get())
	{}
	explicit TSoftObjectPtr(const FSoftObjectPath& Path)
		: FTypedSoftPtrBase(Path)
	{}
	explicit TSoftObjectPtr(const FSoftObjectPtr& Other)
		: FTypedSoftPtrBase(Other)
	{}

	TSoftObjectPtr& operator=(TYPE_OF_NULLPTR)
	{
		Ptr.Reset();
		return *this;
	}
	template<class U, std::enable_if_t<std::is_convertible_v<U*, T*>, int> = 0> TSoftObjectPtr& operator=(U* Object)
	{
		Ptr = (const UObject*)Object;
		return *this;
	}
	TSoftObjectPtr& operator=(const FSoftObjectPath& Path)
	{
		Ptr = Path;
		return *this;
	}

	/* The cast makes an object of the wrong type look absent. For a loaded object that is no T,
	   Get returns null and IsValid is false, yet IsPending is also false, because the untyped
	   pointer did find something. */
	T* Get() const { return Cast<T>(Ptr.Get()); }
	T* LoadSynchronous() const { return Cast<T>(Ptr.LoadSynchronous()); }
	/* This does not load. The result is null while the target is not in memory, even if the path
	   is set, so check IsValid or call LoadSynchronous first. */
	T* operator->() const { return Get(); }
	T& operator*() const { return *Get(); }
	explicit operator bool() const { return IsValid(); }

	bool IsValid() const { return Get() != nullptr; }

	template<class U> bool operator==(const TSoftObjectPtr<U>& Other) const { return ToSoftObjectPath() == Other.ToSoftObjectPath(); }
	/* Compares the object in memory, not the path, so a reference to an unloaded object equals a
	   null pointer of type U. */
	template<class U, std::enable_if_t<std::is_base_of_v<UObject, U>, int> = 0> bool operator==(const U* Other) const { return Get() == Other; }
	/* Also true for a path whose object is not loaded. Use IsNull to ask whether a path is set. */
	bool operator==(TYPE_OF_NULLPTR) const { return !IsValid(); }
	friend uint32 GetTypeHash(const TSoftObjectPtr& Value) { return GetTypeHash(Value.Ptr); }
	friend FArchive& operator<<(FArchive& Ar, TSoftObjectPtr& Value) { return Ar << Value.Ptr; }
};

/* A soft reference to a class deriving from T. Here T limits which classes are returned, while the
   target itself is a UClass. */
template<class T = UObject> class TSoftClassPtr : public FTypedSoftPtrBase
{
public:
	using ElementType = T;

	TSoftClassPtr() = default;
	TSoftClassPtr(TYPE_OF_NULLPTR) {}
	template<class U, std::enable_if_t<std::is_convertible_v<U*, T*>, int> = 0>
	TSoftClassPtr(const TSoftClassPtr<U>& Other)
		: FTypedSoftPtrBase(Other.ToSoftObjectPath())
	{}
	template<class U, std::enable_if_t<std::is_convertible_v<U*, T*>, int> = 0>
	TSoftClassPtr(const TSubclassOf<U>& Class)
		: FTypedSoftPtrBase((const UObject*)Class.Get())
	{}
	/* Accepts a class unrelated to T without complaint; the restriction takes effect in Get and
	   LoadSynchronous, through Checked. */
	TSoftClassPtr(const UClass* Class)
		: FTypedSoftPtrBase((const UObject*)Class)
	{}
	explicit TSoftClassPtr(const FSoftObjectPath& Path)
		: FTypedSoftPtrBase(Path)
	{}

	TSoftClassPtr& operator=(TYPE_OF_NULLPTR)
	{
		Ptr.Reset();
		return *this;
	}
	TSoftClassPtr& operator=(const UClass* Class)
	{
		Ptr = (const UObject*)Class;
		return *this;
	}
	TSoftClassPtr& operator=(const FSoftObjectPath& Path)
	{
		Ptr = Path;
		return *this;
	}

	/** Returns the class if it is in memory and derives from T, otherwise null. */
	UClass* Get() const { return Checked(Ptr.Get()); }
	UClass* LoadSynchronous() const { return Checked(Ptr.LoadSynchronous()); }
	UClass* operator->() const { return Get(); }
	UClass& operator*() const { return *Get(); }
	explicit operator bool() const { return IsValid(); }

	bool IsValid() const { return Get() != nullptr; }

	template<class U> bool operator==(const TSoftClassPtr<U>& Other) const { return ToSoftObjectPath() == Other.ToSoftObjectPath(); }
	/* The class has passed through Checked, so a loaded class that does not derive from T compares
	   equal to null here. */
	bool operator==(const UClass* Other) const { return Get() == Other; }
	bool operator==(TYPE_OF_NULLPTR) const { return !IsValid(); }
	friend uint32 GetTypeHash(const TSoftClassPtr& Value) { return GetTypeHash(Value.Ptr); }
	friend FArchive& operator<<(FArchive& Ar, TSoftClassPtr& Value) { return Ar << Value.Ptr; }

private:
	static UClass* Checked(UObject* Object) { return SubclassOfDetail::AsChildOf(Object, T::StaticClass()); }
};

/* Looks only at what is in memory, and gives null for an unloaded target instead of loading it. */
template<typename To, typename From> To* Cast(const TSoftObjectPtr<From>& Src) { return Cast<To>(Src.Get()); }
