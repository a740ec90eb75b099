/*
 * Checks who owns an object, and for how long, by counting living ones. FBase raises a static
 * counter in its constructors and lowers it in its destructor, so each test expects zero at its
 * end. The cases cover shared, weak, unique, counted and optional holders, and weak pointers
 * pinned by several threads while the last owner lets go.
 */
#include "Misc/Optional.h"
#include "Templates/RefCounting.h"
#include "Templates/SharedPointer.h"
#include "Templates/UniquePtr.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

namespace
{
	struct FBase
	{
		static inline int32 NumAlive = 0;
		FBase() { ++NumAlive; }
		// Copies must count too, or destroying the copied optional would take the counter below
		// zero.
		FBase(const FBase&) { ++NumAlive; }
		virtual ~FBase() { --NumAlive; }
		int32 Value = 1;
	};
	struct FOther
	{
		virtual ~FOther() = default;
		int64 Pad = 0;
	};
	// FOther comes first, so the FBase part starts at an offset, and casts between the pointers
	// must adjust the address.
	struct FDerived : FOther, FBase, TSharedFromThis<FDerived>
	{
		TSharedRef<FDerived> Me() { return SharedThis(this); }
	};
}

TEST(SmartPointers, ShareAndWatchAnObject)
{
	TWeakPtr<FBase> Weak;
	{
		TSharedRef<FDerived> Derived = MakeShared<FDerived>();
		TSharedPtr<FBase> Base = Derived; // at another address than the object
		Weak = Base;
		EXPECT_EQ(Derived->Me(), Derived);
		EXPECT_EQ(StaticCastSharedPtr<FDerived>(Base), Derived);
		// Derived and Base count; the weak pointer and the temporary from Me() do not.
		EXPECT_EQ(Base.GetSharedReferenceCount(), 2);
		// Points at a member but owns the whole object, which therefore survives the reset of
		// Base.
		TSharedPtr<int32> Member(Base, &Base->Value);
		Base.Reset();
		EXPECT_EQ(*Member, 1);
		TSharedRef<FDerived> Moved = MoveTemp(Derived);
		EXPECT_EQ(Derived->Value, 1); // a reference never becomes null
		EXPECT_TRUE(Weak.IsValid());
	}
	EXPECT_FALSE(Weak.IsValid());
	EXPECT_FALSE(Weak.Pin());
	EXPECT_EQ(FBase::NumAlive, 0);

	TSharedPtr<FDerived> Made = MakeShareable(new FDerived);
	EXPECT_EQ(Made->AsShared(), Made);
	int32 Deleted = 0;
	{
		// A second, independent owner of the same object. Its deleter only counts, so Made remains
		// the one that destroys it.
		TSharedPtr<FBase> WithDeleter(Made.Get(), [&Deleted](FBase*) { ++Deleted; });
	}
	EXPECT_EQ(Deleted, 1);
	Made = nullptr;
	EXPECT_EQ(FBase::NumAlive, 0);
	EXPECT_DEATH(Made.ToSharedRef(), "null");
}

TEST(SmartPointers, AreSafeAcrossThreads)
{
	for (int32 Round = 0; Round < 200; ++Round)
	{
		TSharedPtr<FBase> Shared = MakeShared<FBase>();
		TWeakPtr<FBase> Weak = Shared;
		std::vector<std::thread> Threads;
		for (int32 Thread = 0; Thread < 4; ++Thread)
		{
			Threads.emplace_back(
				[Weak]
				{
					for (int32 Try = 0; Try < 50; ++Try)
					{
						if (TSharedPtr<FBase> Pinned = Weak.Pin())
						{
							EXPECT_EQ(Pinned->Value, 1);
						}
					}
				});
		}
		// Races with the threads on purpose: each Pin either holds the object for the length of
		// its block or yields null.
		Shared.Reset();
		for (std::thread& Thread : Threads)
			Thread.join();
		// With all threads joined no pinned pointer is left, so the object must be gone.
		EXPECT_FALSE(Weak.IsValid());
	}
	EXPECT_EQ(FBase::NumAlive, 0);
}

TEST(SmartPointers, UniqueCountedAndOptional)
{
	{
		TUniquePtr<FBase> Unique = MakeUnique<FDerived>();
		TUniquePtr<FBase> Taken = MoveTemp(Unique);
		EXPECT_FALSE(Unique);
		EXPECT_TRUE(Taken);
		TUniquePtr<FBase[]> Several = MakeUnique<FBase[]>(3);
		EXPECT_EQ(Several[2].Value, 1);

		struct FCounted : FRefCountBase, FBase
		{};
		TRefCountPtr<FCounted> Counted = new FCounted;
		TRefCountPtr<FCounted> Second = Counted;
		EXPECT_EQ(Counted->GetRefCount(), 2u);

		TOptional<FBase> Optional;
		EXPECT_FALSE(Optional.IsSet());
		Optional.Emplace();
		TOptional<FBase> Copy = Optional;
		Optional.Reset();
		EXPECT_EQ(Copy->Value, 1);
		EXPECT_DEATH(Optional.GetValue(), "unset");
	}
	EXPECT_EQ(FBase::NumAlive, 0);
}
