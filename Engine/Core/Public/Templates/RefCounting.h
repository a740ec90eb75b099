/*
 * Counts references inside the object itself, so a raw pointer is enough to find the count.
 * TRefCountPtr adds a reference when it takes a pointer and releases it in its destructor. The
 * release that brings the count to zero deletes the object, so the object must have been created
 * with new. A new object starts at zero and belongs to nobody until the first reference is added.
 */
#pragma once

#include "HAL/PlatformAtomics.h"
#include "Templates/TypeHash.h"
#include "Templates/UnrealTemplate.h"

/** The base of objects that count their references. Any thread may add and release them, and the last release deletes the object. */
class FRefCountBase
{
public:
	FRefCountBase() = default;
	/* Release deletes through this class, so derived destructors only run because this one is
	   virtual. */
	virtual ~FRefCountBase() = default;
	FRefCountBase(const FRefCountBase&) = delete;
	FRefCountBase& operator=(const FRefCountBase&) = delete;

	uint32 AddRef() const { return uint32(FPlatformAtomics::InterlockedIncrement(&NumRefs)); }
	uint32 Release() const
	{
		const uint32 Refs = uint32(FPlatformAtomics::InterlockedDecrement(&NumRefs));
		if (Refs == 0)
			delete this;
		/* Refs is a local copy, because NumRefs may no longer exist here. */
		return Refs;
	}
	uint32 GetRefCount() const { return uint32(FPlatformAtomics::AtomicRead(&NumRefs)); }

private:
	mutable int32 NumRefs = 0;
};

/** A pointer that holds a reference to such an object. */
template<typename ReferencedType> class TRefCountPtr
{
public:
	TRefCountPtr(TYPE_OF_NULLPTR = nullptr) {}
	/* Pass false for bAddRef to take over a reference that the caller already holds. */
	TRefCountPtr(ReferencedType* InReference, bool bAddRef = true)
		: Reference(InReference)
	{
		if (Reference && bAddRef)
			Reference->AddRef();
	}
	TRefCountPtr(const TRefCountPtr& Copy)
		: TRefCountPtr(Copy.Reference)
	{}
	TRefCountPtr(TRefCountPtr&& Move)
		: Reference(Move.Reference)
	{
		Move.Reference = nullptr;
	}
	template<typename OtherType>
		requires std::is_convertible_v<OtherType*, ReferencedType*>
	TRefCountPtr(const TRefCountPtr<OtherType>& Copy)
		: TRefCountPtr(static_cast<ReferencedType*>(Copy.GetReference()))
	{}
	~TRefCountPtr()
	{
		if (Reference)
			Reference->Release();
	}
	/* Other already holds its own reference. After the swap its destructor releases the old
	   object, so assigning a pointer to itself is harmless. */
	TRefCountPtr& operator=(TRefCountPtr Other)
	{
		::Swap(Reference, Other.Reference);
		return *this;
	}

	ReferencedType* operator->() const { return Reference; }
	ReferencedType& operator*() const { return *Reference; }
	operator ReferencedType*() const { return Reference; }
	ReferencedType* GetReference() const { return Reference; }
	ReferencedType* Get() const { return Reference; }
	bool IsValid() const { return Reference != nullptr; }
	uint32 GetRefCount() const { return Reference ? Reference->GetRefCount() : 0; }

	friend uint32 GetTypeHash(const TRefCountPtr& Pointer) { return PointerHash(Pointer.Reference); }

private:
	ReferencedType* Reference = nullptr;
};
