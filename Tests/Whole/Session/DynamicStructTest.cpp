/*
 * Checks a box that can hold a value of any struct type: how it copies, moves and compares, how it
 * is saved and loaded, how it keeps references alive and how it travels over the network. The
 * helpers write a value with a number behind it and read both back, so a reader that stops at the
 * wrong place gets the number wrong. Tests of bad input patch single fields in good bytes, which
 * FindSize locates.
 */
#include "SessionTypes.h"
#include "WorldFixture.h"

#include "Async/ParallelFor.h"
#include "Containers/StringConv.h"
#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "Engine/PackageMapClient.h"
#include "FindActor.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"
#include "Serialization/ObjectAndNameAsStringProxyArchive.h"
#include "UObject/CoreNet.h"
#include "UObject/UObjectIterator.h"
#include "ValueOf.h"
#include "SeedOf.h"

namespace
{
	FTestItemState MakeState(float Fuel, const TCHAR* Note)
	{
		FTestItemState State;
		State.Fuel = Fuel;
		State.Note = Note;
		return State;
	}

	// The value is taken as a copy because Serialize works in both directions and may not be
	// called on a const one. The number after it shows where a reader stops.
	TArray<uint8> Write(FKRDynamicStruct Value, int32 After = 0)
	{
		TArray<uint8> Bytes;
		FMemoryWriter Memory(Bytes, true);
		FObjectAndNameAsStringProxyArchive Ar(Memory, false);
		Value.Serialize(Ar);
		Ar << After;
		return Bytes;
	}

	/** What a reader makes of the bytes. */
	struct FRead
	{
		FKRDynamicStruct Value = FTestOtherState(); // must go in any case
		int32 After = 0;
		bool bResult = false;
		bool bError = false;

		explicit FRead(const TArray<uint8>& Bytes)
		{
			FMemoryReader Memory(Bytes, true);
			FObjectAndNameAsStringProxyArchive Ar(Memory, false);
			bResult = Value.Serialize(Ar);
			Ar << After;
			// Either archive may be the one that notes the error.
			bError = Ar.IsError() || Memory.IsError();
		}
	};

	/** The place of the size: after the word for "has a value" and the path of the type. */
	int32 FindSize(const TArray<uint8>& Bytes)
	{
		// The length of a saved string is negative if its characters take two bytes. The path
		// starts at byte 8, so a length of 30 puts the size at 38, and -30 puts it at 68.
		int32 Length;
		FMemory::Memcpy(&Length, &Bytes[4], 4);
		return 8 + (Length < 0 ? -Length * 2 : Length);
	}

	int32 GetNumber(const TArray<uint8>& Bytes, int32 At)
	{
		int32 Number;
		FMemory::Memcpy(&Number, &Bytes[At], 4);
		return Number;
	}

	void SetNumber(TArray<uint8>& Bytes, int32 At, int32 Number) { FMemory::Memcpy(&Bytes[At], &Number, 4); }

	/** As if the type were gone from the game. */
	void ForgetType(TArray<uint8>& Bytes) { Bytes[FindSize(Bytes) - 2] = 'X'; }
}

TEST(DynamicStruct, CopiesAreDeepAndMovesAreNot)
{
	FKRDynamicStruct Value = MakeState(0.5f, TEXT("half"));
	FKRDynamicStruct Copy = Value;
	Copy.GetValueAs<FTestItemState>()->Fuel = 0.25f;
	EXPECT_EQ(Value.GetValueAs<FTestItemState>()->Fuel, 0.5f);
	EXPECT_FALSE(Value.Identical(Copy, 0));

	const void* Memory = Value.GetRawValue();
	FKRDynamicStruct Moved = MoveTemp(Value);
	// The value itself stays where it was in memory; only the pointer changes hands.
	EXPECT_EQ(Moved.GetRawValue(), Memory);
	EXPECT_FALSE(Value.IsValid());
	EXPECT_EQ(Value.GetStruct(), nullptr);

	// Moved holds the memory that was first Value's. The assignment swaps, so that memory ends up
	// in Copy.
	Moved = MoveTemp(Copy);
	EXPECT_EQ(Moved.GetValueAs<FTestItemState>()->Fuel, 0.25f);
	EXPECT_EQ(Copy.GetRawValue(), Memory) << "the source takes the old value";

	FKRDynamicStruct& Itself = Moved;
	// Assigning a box to itself, by copy or by move, must not destroy the value before it is
	// taken.
	Moved = Itself;
	Moved = MoveTemp(Itself);
	EXPECT_EQ(Moved.GetValueAs<FTestItemState>()->Fuel, 0.25f);
	Moved = FKRDynamicStruct();
	EXPECT_FALSE(Moved.IsValid());
}

TEST(DynamicStruct, GivesItsValueAsItsTypeOrABaseOfIt)
{
	FKRDynamicStruct Value = FTestTunedItemState();
	EXPECT_TRUE(Value.GetValueAs<FTestItemState>());
	// A value can be asked for as its own type or a base, and gives null for an unrelated or a
	// derived type or when the box is empty.
	EXPECT_EQ(Value.GetValueAs<FTestTunedItemState>()->Tuning, 7);
	EXPECT_FALSE(Value.GetValueAs<FTestOtherState>());
	EXPECT_FALSE(FKRDynamicStruct(FTestItemState()).GetValueAs<FTestTunedItemState>());
	EXPECT_FALSE(FKRDynamicStruct().GetValueAs<FTestItemState>());
	EXPECT_TRUE(Value.ToString().Contains(TEXT("Tuning=7")));
	EXPECT_EQ(FKRDynamicStruct().ToString(), FString());
}

TEST(DynamicStruct, TypesCountWhenValuesAreCompared)
{
	EXPECT_TRUE(FKRDynamicStruct().Identical(FKRDynamicStruct(), 0));
	// An empty box differs from one with a default value, and default values of two types differ
	// from each other.
	EXPECT_FALSE(FKRDynamicStruct().Identical(FTestItemState(), 0));
	EXPECT_TRUE(FKRDynamicStruct(FTestItemState()).Identical(FTestItemState(), 0));
	EXPECT_FALSE(FKRDynamicStruct(FTestItemState()).Identical(FTestOtherState(), 0));
}

TEST(DynamicStruct, MovesWithItemsOnManyThreads)
{
	static_assert(sizeof(FKRDynamicStruct) == 2 * sizeof(void*), "every item of the factory carries one");
	const FKRDynamicStruct Shared = MakeState(0.5f, TEXT("a battery"));
	TArray<FKRDynamicStruct> Belt;
	// All places exist before the threads start, so each of them writes only to its own element
	// and nothing is reallocated.
	Belt.SetNum(20000);
	ParallelFor(Belt.Num(),
		[&](int32 Index)
		{
			// Every third item copies the one shared value, on several threads at once; the others
			// stay empty.
			FKRDynamicStruct Item = Index % 3 == 0 ? Shared : FKRDynamicStruct();
			Belt[Index] = MoveTemp(Item);
		});
	for (int32 Index = 0; Index < Belt.Num(); ++Index)
	{
		ASSERT_EQ(Belt[Index].Identical(Shared, 0), Index % 3 == 0);
	}
}

TEST(DynamicStruct, SavedBytesTellTheirSize)
{
	const TArray<uint8> Empty = Write(FKRDynamicStruct(), 5);
	// Four bytes say that there is no value, and the number 5 follows at once: an empty box saves
	// neither type nor size.
	EXPECT_EQ(Empty, TArray<uint8>({ 0, 0, 0, 0, 5, 0, 0, 0 }));
	const FRead FromEmpty(Empty);
	EXPECT_TRUE(FromEmpty.bResult && !FromEmpty.Value.IsValid() && FromEmpty.After == 5);

	const FKRDynamicStruct Value = MakeState(0.5f, TEXT("half"));
	const TArray<uint8> Bytes = Write(Value, 77);
	const int32 SizeAt = FindSize(Bytes);
	EXPECT_EQ(GetNumber(Bytes, 0), 1);
	// The 8 taken off are four bytes for the size itself and four for the 77 behind the value.
	EXPECT_EQ(GetNumber(Bytes, SizeAt), Bytes.Num() - SizeAt - 8) << "all but the size itself and the number after it";

	const FRead Read(Bytes);
	EXPECT_TRUE(Read.bResult && !Read.bError);
	EXPECT_TRUE(Read.Value.Identical(Value, 0));
	EXPECT_EQ(Read.After, 77);
}

TEST(DynamicStruct, DamagedOrForeignBytes)
{
	const TArray<uint8> Good = Write(MakeState(0.5f, TEXT("half")), 77);
	const int32 SizeAt = FindSize(Good);
	const int32 Size = GetNumber(Good, SizeAt);
	// One way of spoiling good bytes and what the reader must make of it. Size replaces the saved
	// size, and a null Line means that no message is looked for.
	struct FCase
	{
		const char* Name;
		bool bTypeIsGone;
		int32 Size;
		bool bExpectError;
		bool bExpectValue;
		const TCHAR* Line;
	};
	// The size is needed to pass over a type that is gone, so -1 fails there, while a known type
	// can be read without it. A size beyond the end is an error in both cases.
	const FCase Cases[] = {
		{ "type gone", true, Size, false, false, TEXT("Skipping over unknown KRDynamicStruct (serialized size: 0x") },
		{ "type gone, no size", true, -1, true, false, TEXT("Failed to deserialize unknown KRDynamicStruct. Archive '") },
		{ "no size", false, -1, false, true, nullptr },
		{ "more than the archive has", false, Size + 100, true, false, TEXT("ends within a KRDynamicStruct") },
		{ "type gone, more than the archive has", true, MAX_int32, true, false, TEXT("ends within a KRDynamicStruct") },
	};
	for (const FCase& Case : Cases)
	{
		SCOPED_TRACE(Case.Name);
		FLogLines Log(TEXT("LogSerialization"));
		TArray<uint8> Bytes = Good;
		SetNumber(Bytes, SizeAt, Case.Size);
		if (Case.bTypeIsGone)
		{
			// This changes one letter of the path and not its length, so the size is still found
			// at SizeAt.
			ForgetType(Bytes);
		}
		const FRead Read(Bytes);
		EXPECT_EQ(Read.bError, Case.bExpectError);
		EXPECT_EQ(Read.bResult, !Case.bExpectError);
		EXPECT_EQ(Read.Value.IsValid(), Case.bExpectValue);
		EXPECT_TRUE(!Case.Line || Log.Contains(Case.Line));
		EXPECT_TRUE(Case.bExpectError || Read.After == 77) << "what follows is read from its place";
	}

	// The type has lost its last members: their bytes are passed over.
	TArray<uint8> Longer = Good;
	// The three bytes go to the end of the value, just before the 77. With a size of 100 they are
	// put in at SizeAt + 104, and the size becomes 103.
	Longer.Insert({ 1, 2, 3 }, SizeAt + 4 + Size);
	SetNumber(Longer, SizeAt, Size + 3);
	const FRead Read(Longer);
	EXPECT_TRUE(Read.Value.IsValid() && !Read.bError);
	EXPECT_EQ(Read.After, 77);

	TArray<uint8> Mad = Good;
	// The first word may only be 0 or 1.
	SetNumber(Mad, 0, 2);
	EXPECT_TRUE(FRead(Mad).bError);
}

TEST(DynamicStruct, BoxesInBoxesEndSomewhere)
{
	for (const int32 NumBoxes : { 5, 500 })
	{
		FKRDynamicStruct Value;
		for (int32 Index = 0; Index < NumBoxes; ++Index)
		{
			// Each round puts the box made so far into a new one, so the depth grows by one; the
			// innermost box is empty.
			FTestBoxState Box;
			Box.Content = MoveTemp(Value);
			Value = MoveTemp(Box);
		}
		// Five levels must be read without an error and 500 must end in one. The limit between
		// them is left open.
		EXPECT_EQ(FRead(Write(Value)).bError, NumBoxes == 500);
	}
}

TEST(DynamicStruct, HoldsWhatItsValueRefersTo)
{
	UTestStateHolder* Holder = NewObject<UTestStateHolder>();
	Holder->AddToRoot();
	FTestItemState State;
	State.Tape = NewObject<UTestStateHolder>();
	const TWeakObjectPtr<UObject> Tape = State.Tape.Get();
	Holder->States.Add(State);
	// From here on only the copy in the rooted holder refers to the tape, so it survives the first
	// collection only if the collector looks into the box.
	State.Tape = nullptr;

	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	EXPECT_TRUE(Tape.IsValid());
	EXPECT_EQ(Holder->States[0].GetValueAs<FTestItemState>()->Tape, Tape.Get());

	// With the box gone nothing refers to the tape, and the next collection must take it.
	Holder->States.Empty();
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	EXPECT_FALSE(Tape.IsValid());
	Holder->RemoveFromRoot();
}

TEST(DynamicStruct, ATypeThatIsUnknownOverTheNetworkFailsTheRead)
{
	UPackageMap* Map = NewObject<UTestEmptyPackageMap>();
	// The 1 says that a value follows, and the zeros after it name no type that the map knows.
	uint8 Bytes[] = { 1, 0, 0, 0, 0, 0, 0, 0 };
	FNetBitReader Reader(Map, Bytes, 64);
	// Starts with a value, to show that a failed read leaves the box empty and not with its old
	// content.
	FKRDynamicStruct Value = FTestItemState();
	bool bSuccess = true;
	// The result only tells that the call was handled; the failure is in bSuccess.
	EXPECT_TRUE(Value.NetSerialize(Reader, Map, bSuccess));
	EXPECT_FALSE(bSuccess);
	EXPECT_FALSE(Value.IsValid());

	// The engine closes the connection whose bytes end in an error.
	FNetBitReader PropertyReader(Map, Bytes, 64);
	// A new reader is needed, as the first one has used up its bits. Read through the property,
	// the failure must appear as an error of the reader.
	PropertyOf(ATestStateActor::StaticClass(), TEXT("State")).NetSerializeItem(PropertyReader, Map, &Value);
	EXPECT_TRUE(PropertyReader.IsError());
}

class FDynamicStructOnline : public FWorldFixture
{};

TEST_F(FDynamicStructOnline, ReachesTheClientWithItsTypeAndItsReferences)
{
	FTestWorld& Server = OpenWorld(TEXT("/Game/Maps/Start"));
	FTestWorld& Client = OpenClient(Server);
	ATestStateActor* Actor = Server->SpawnActor<ATestStateActor>();
	FTestTunedItemState State;
	State.Tuning = 12;
	State.Note = TEXT("from afar");
	// The actor refers to itself, so on the client the reference has to lead to the client's own
	// actor.
	State.Tape = Actor;
	Actor->State = State;

	ATestStateActor* There = nullptr;
	ASSERT_TRUE(AdvanceUntil(
		[&]
		{
			// The actor can be there before its state, so both are waited for.
			There = FindActor<ATestStateActor>(Client);
			return There && There->State.IsValid();
		}));
	const FTestTunedItemState* Received = There->State.GetValueAs<FTestTunedItemState>();
	ASSERT_TRUE(Received);
	EXPECT_EQ(Received->Tuning, 12);
	EXPECT_EQ(Received->Note, TEXT("from afar"));
	// The reference may be resolved later than the rest of the value and gets its own wait.
	EXPECT_TRUE(AdvanceUntil([&] { return There->State.GetValueAs<FTestItemState>()->Tape == There; }, 2.0));

	// Emptying the box is a change that has to reach the client as well.
	Actor->State = FKRDynamicStruct();
	EXPECT_TRUE(AdvanceUntil([&] { return !There->State.IsValid(); }, 2.0));
}

TEST_F(FDynamicStructOnline, AClientMayNameAnyTypeAndSendAnything)
{
	FTestWorld& Server = OpenWorld(TEXT("/Game/Maps/Start"));
	OpenClient(Server);
	ASSERT_EQ(Server->GetNetDriver()->ClientConnections.Num(), 1);
	UPackageMap* Map = Server->GetNetDriver()->ClientConnections[0]->PackageMap;
	FRandomStream Random(SeedOf(5));
	int32 NumTypes = 0;
	// Goes through every struct type that is loaded, with 20 tries for each.
	for (TObjectIterator<UScriptStruct> Type; Type; ++Type, ++NumTypes)
	{
		for (int32 Try = 0; Try < 20; ++Try)
		{
			SCOPED_TRACE(TCHAR_TO_UTF8(*Type->GetName()));
			FNetBitWriter Writer(Map, 0);
			Writer.SetAllowResize(true);
			bool bHasValue = true;
			Writer << bHasValue;
			UObject* Object = *Type;
			// Has-value and type are written as NetSerialize expects them, so the reader gets as
			// far as the random bytes.
			Map->SerializeObject(Writer, UScriptStruct::StaticClass(), Object);
			for (int32 Index = 0; Index < 64; ++Index)
			{
				// Even tries use bytes from 0 to 3, which are mostly zero bits, and odd tries the
				// whole range.
				uint8 Byte = uint8(Random.RandRange(0, Try % 2 ? 255 : 3));
				Writer << Byte;
			}
			FNetBitReader Reader(Map, Writer.GetData(), Writer.GetNumBits());
			FKRDynamicStruct Value;
			bool bSuccess = true;
			EXPECT_TRUE(Value.NetSerialize(Reader, Map, bSuccess));
			// Whether the bytes make a good value is left open; the read has to end and the box
			// must have the type that was named.
			EXPECT_EQ(Value.GetStruct(), *Type);
		}
	}
	// Makes sure that the loop has met a fair number of types and has not passed by testing next
	// to nothing.
	EXPECT_GT(NumTypes, 100);
}
