/*
 * Gives an object exactly one owner, whose destructor deletes it. Moving hands over the pointer
 * and the deleter and leaves the source null, and there is no copying. MakeUnique creates the
 * object or array and its owner together.
 */
#pragma once

#include "Templates/TypeHash.h"
#include "Templates/UnrealTemplate.h"

template<typename T> struct TDefaultDelete
{
	TDefaultDelete() = default;
	// After such a conversion the object is deleted as a T, so T needs a virtual destructor if U
	// is a derived class.
	template<typename U>
		requires std::is_convertible_v<U*, T*>
	TDefaultDelete(const TDefaultDelete<U>&)
	{}
	void operator()(T* Ptr) const
	{
		// A class that holds a TUniquePtr to a type that is only declared must define its
		// destructor where that type is complete.
		static_assert(sizeof(T) > 0, "the type must be complete here");
		delete Ptr;
	}
};
template<typename T> struct TDefaultDelete<T[]>
{
	void operator()(T* Ptr) const { delete[] Ptr; }
};

/** Owns an object alone. */
template<typename T, typename Deleter = TDefaultDelete<T>> class TUniquePtr : private Deleter
{
	template<typename, typename> friend class TUniquePtr;
	using ElementPtr = std::remove_extent_t<T>*;

public:
	using ElementType = std::remove_extent_t<T>;

	TUniquePtr(TYPE_OF_NULLPTR = nullptr) {}
	explicit TUniquePtr(ElementPtr InPtr)
		: Ptr(InPtr)
	{}
	TUniquePtr(ElementPtr InPtr, Deleter InDeleter)
		: Deleter(MoveTemp(InDeleter))
		, Ptr(InPtr)
	{}
	TUniquePtr(TUniquePtr&& Other)
		: Deleter(MoveTemp(Other.GetDeleter()))
		, Ptr(Other.Release())
	{}
	template<typename OtherT, typename OtherDeleter>
		requires(!std::is_array_v<OtherT> && std::is_convertible_v<OtherT*, ElementPtr>)
	TUniquePtr(TUniquePtr<OtherT, OtherDeleter>&& Other)
		: Deleter(MoveTemp(Other.GetDeleter()))
		, Ptr(Other.Release())
	{}
	~TUniquePtr()
	{
		if (Ptr)
			GetDeleter()(Ptr);
	}

	TUniquePtr& operator=(TUniquePtr&& Other)
	{
		if (this != &Other)
		{
			// Reset comes first, because the old object must be destroyed by the old deleter
			// before the new one replaces it.
			Reset(Other.Release());
			GetDeleter() = MoveTemp(Other.GetDeleter());
		}
		return *this;
	}
	template<typename OtherT, typename OtherDeleter>
		requires(!std::is_array_v<OtherT> && std::is_convertible_v<OtherT*, ElementPtr>)
	TUniquePtr& operator=(TUniquePtr<OtherT, OtherDeleter>&& Other)
	{
		Reset(Other.Release());
		GetDeleter() = MoveTemp(Other.GetDeleter());
		return *this;
	}
	TUniquePtr& operator=(TYPE_OF_NULLPTR)
	{
		Reset();
		return *this;
	}

	bool IsValid() const { return Ptr != nullptr; }
	explicit operator bool() const { return Ptr != nullptr; }
	ElementPtr operator->() const { return Ptr; }
	ElementType& operator*() const
		requires(!std::is_void_v<ElementType>)
	{
		return *Ptr;
	}
	// The size of the array is not stored, so the index is not checked.
	ElementType& operator[](SIZE_T Index) const
		requires std::is_array_v<T>
	{
		return Ptr[Index];
	}
	ElementPtr Get() const { return Ptr; }
	// Gives up the object without deleting it, so the caller has to do that.
	ElementPtr Release()
	{
		ElementPtr Result = Ptr;
		Ptr = nullptr;
		return Result;
	}
	void Reset(ElementPtr InPtr = nullptr)
	{
		// Setting the same pointer again does nothing; otherwise the object would be deleted while
		// this pointer still holds it.
		if (Ptr != InPtr)
		{
			// The new value is set first, because the destructor of the old object may use this pointer.
			ElementPtr OldPtr = Ptr;
			Ptr = InPtr;
			if (OldPtr)
				GetDeleter()(OldPtr);
		}
	}
	// The deleter is a base class and not a field, so an empty one such as TDefaultDelete need not
	// take up space.
	Deleter& GetDeleter() { return *this; }
	const Deleter& GetDeleter() const { return *this; }

	template<typename U, typename D> bool operator==(const TUniquePtr<U, D>& Other) const { return Ptr == Other.Get(); }
	bool operator==(TYPE_OF_NULLPTR) const { return Ptr == nullptr; }

private:
	ElementPtr Ptr = nullptr;
};

template<typename T, typename D> uint32 GetTypeHash(const TUniquePtr<T, D>& Pointer) { return PointerHash(Pointer.Get()); }

template<typename T, typename... ArgTypes>
	requires(!std::is_array_v<T>)
TUniquePtr<T> MakeUnique(ArgTypes&&... Args)
{
	return TUniquePtr<T>(new T(Forward<ArgTypes>(Args)...));
}
// For T[] only. The parentheses after the size initialize the elements, so numbers start at zero.
template<typename T>
	requires std::is_unbounded_array_v<T>
TUniquePtr<T> MakeUnique(SIZE_T Size)
{
	return TUniquePtr<T>(new std::remove_extent_t<T>[Size]());
}
