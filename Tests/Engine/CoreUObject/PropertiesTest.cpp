/*
 * Drives one object with many kinds of property through the routes a value can take: text, tagged
 * bytes, copies, templates, configuration and the search for references. MakeFilledObject sets
 * members from the KindTexts table through the text importer, a route carries them into a second
 * object, and ExpectSame compares the two. WriteLasting and ReadLasting work through a proxy
 * archive, while TDirect handles the same bytes without one, so tests can hold both against each
 * other. Other tests feed in older layouts, wrong text and damaged bytes. Tests that change class
 * defaults or GConfig must restore them, since both are shared by the whole process.
 */
#include "PropertyKinds.h"

#include "Containers/StringConv.h"
#include "Misc/ConfigCacheIni.h"
#include "Misc/OutputDevice.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"
#include "Serialization/ObjectAndNameAsStringProxyArchive.h"
#include "Serialization/ObjectReader.h"
#include "Serialization/ObjectWriter.h"
#include "UObject/Package.h"
#include "UObject/ReferenceSchema.h"
#include "UObject/UnrealType.h"

#include <gtest/gtest.h>

namespace
{
	std::string Say(const FString& Text) { return TCHAR_TO_UTF8(*Text); }

	/** A value for each member, in the form of configuration and content. */
	struct FKindText
	{
		const TCHAR* Member;
		const TCHAR* Text;
	};
	// The integers stand at an end of their ranges and the string holds quotes, a line break, a
	// backslash and a non-ASCII letter, so narrowing or missing escapes show up. bBitA, Fixed,
	// Interface, Event and Events have no row: MakeFilledObject sets Fixed, Interface and Event by
	// hand, and the other two keep their defaults. The rows are also the seeds that
	// HostileTextIsOnlyAMistake damages.
	const FKindText KindTexts[] = {
		{ TEXT("Int8"), TEXT("-128") },
		{ TEXT("Int16"), TEXT("-32768") },
		{ TEXT("Int32"), TEXT("0x7fffffff") },
		{ TEXT("Int64"), TEXT("-9223372036854775808") },
		{ TEXT("UInt8"), TEXT("255") },
		{ TEXT("UInt16"), TEXT("65535") },
		{ TEXT("UInt32"), TEXT("4294967295") },
		{ TEXT("UInt64"), TEXT("18446744073709551615") },
		{ TEXT("Float"), TEXT("0.1f") },
		{ TEXT("Double"), TEXT("-1.25e-300") },
		{ TEXT("Bool"), TEXT("True") },
		{ TEXT("bBitB"), TEXT("1") },
		{ TEXT("Name"), TEXT("Iron_12") },
		{ TEXT("String"), TEXT(" two\nlines, \"quoted\" \\ (and) Ü") },
		{ TEXT("Text"), TEXT("NSLOCTEXT(\"Items\", \"Iron\", \"Iron \\\"Ore\\\"\")") },
		{ TEXT("Mode"), TEXT("Fast") },
		{ TEXT("Plain"), TEXT("KP_Two") },
		{ TEXT("Vector"), TEXT("(X=1.5,Y=-2,Z=0.1)") },
		{ TEXT("Transform"), TEXT("(Translation=(X=1,Y=2,Z=3),Scale3D=(X=2,Y=2,Z=2))") },
		{ TEXT("Guid"), TEXT("0123456789ABCDEF0123456789ABCDEF") },
		{ TEXT("Struct"), TEXT("(Item=Ore,Amount=3,Parts=((Item=Dust),(Item=Sand,Amount=2)))") },
		{ TEXT("Array"), TEXT("((Item=A,Amount=2),(Item=\"B C\"))") },
		{ TEXT("Set"), TEXT("(One,Two)") },
		{ TEXT("Map"), TEXT("((Left,(Item=L)),(Right,(Item=R,Amount=9)))") },
		{ TEXT("Vectors"), TEXT("((\"a,b\",(X=1)),(c,(Y=1)))") },
		{ TEXT("Optional"), TEXT("(\"set\")") },
		{ TEXT("Object"), TEXT("/Script/CoreUObject.Object") },
		{ TEXT("Class"), TEXT("Class'/Script/TestCoreUObject.KindPart'") },
		{ TEXT("Weak"), TEXT("/Script/CoreUObject.Package") },
		{ TEXT("Soft"), TEXT("/Game/Somewhere/Thing.Thing") },
		{ TEXT("SoftClass"), TEXT("/Game/Somewhere/Thing.Thing_C") },
		{ TEXT("Part"), TEXT("/Script/TestCoreUObject.KindPart(Weight=4,Inside=/Script/TestCoreUObject.KindPart(Weight=2))") },
		{ TEXT("PartList"), TEXT("(/Script/TestCoreUObject.KindPart(Weight=1),None)") },
	};

	// Each row is imported with the object as both container and owner, which is why the parts
	// written in the text end up inside this object.
	UKindObject* MakeFilledObject()
	{
		UKindObject* const Object = NewObject<UKindObject>();
		for (const FKindText& Kind : KindTexts)
		{
			const FProperty* const Property = UKindObject::StaticClass()->FindPropertyByName(Kind.Member);
			EXPECT_TRUE(Property) << Say(Kind.Member);
			EXPECT_TRUE(Property && Property->ImportText_InContainer(Kind.Text, Object, Object, PPF_None)) << Say(Kind.Member);
		}
		Object->Fixed[1] = 17;
		// This has to follow the loop, because the import of the Part row is what creates the
		// object that Interface refers to.
		Object->Interface = Object->Part.Get();
		Object->Event.BindDynamic(Object, &UKindObject::HandleEvent);
		return Object;
	}

	// Walks the properties of A's class and applies them to B as well, so both must be of that
	// class. OnlyWith is a mask of which one matching flag is enough; a route that carries only
	// some members passes the flag that selects them.
	void ExpectSame(const UObject* A, const UObject* B, const char* Route, uint64 OnlyWith = CPF_AllFlags)
	{
		for (TFieldIterator<FProperty> It(A->GetClass()); It; ++It)
		{
			for (int32 Index = 0; Index < It->ArrayDim && It->HasAnyPropertyFlags(OnlyWith); ++Index)
			{
				// Deep comparison looks into instanced objects. Without it, Part would count as
				// different wherever a route creates a part of its own.
				EXPECT_TRUE(It->Identical_InContainer(A, B, Index, PPF_DeepComparison)) << Route << ": " << Say(It->GetName());
			}
		}
	}

	// The proxy turns names and object references into strings, so the bytes hold nothing that is
	// valid in this process only. With bSaveGame set, only SaveGame properties are written, also
	// inside structures.
	void WriteLasting(UObject* Object, TArray<uint8>& Bytes, bool bSaveGame)
	{
		FMemoryWriter Writer(Bytes, true);
		Writer.ArIsSaveGame = bSaveGame;
		FObjectAndNameAsStringProxyArchive Archive(Writer, false);
		Archive.ArIsSaveGame = bSaveGame;
		Object->Serialize(Archive);
	}

	// The flags must be those that WriteLasting used. The false for the proxy means that an object
	// which is not in memory is not loaded from disk. Damaged input shows as a false result,
	// though members read before the damage may already have changed.
	bool ReadLasting(UObject* Object, const TArray<uint8>& Bytes, bool bSaveGame)
	{
		FMemoryReader Reader(Bytes, true);
		Reader.ArIsSaveGame = bSaveGame;
		FObjectAndNameAsStringProxyArchive Archive(Reader, false);
		Archive.ArIsSaveGame = bSaveGame;
		Object->Serialize(Archive);
		return !Archive.IsError();
	}

	/** The same form straight in memory, where tags are written and compared as whole pieces. */
	template<class TBase> struct TDirect : public TBase
	{
		// The type of the bytes is deduced so that one constructor serves both bases: the writer
		// gets a plain array, the reader a const one.
		template<class TBytes>
		TDirect(TBytes& Bytes, bool bSaveGame)
			: TBase(Bytes)
		{
			this->SetIsPersistent(true);
			this->ArIsSaveGame = bSaveGame;
		}

		using TBase::operator<<;
		// Goes past the override in TBase to the one of the memory archive, which stores a name as
		// a string, and HasNamesAsText tells callers so. The form in TBase would not match what
		// the proxy writes.
		FArchive& operator<<(FName& Name) override { return FMemoryArchive::operator<<(Name); }
		FArchive& operator<<(UObject*& Object) override
		{
			// A short-lived proxy converts just this reference to its path. It works on this same
			// archive, so the position moves on as if the string had been serialized here.
			FObjectAndNameAsStringProxyArchive(*this, false) << Object;
			return *this;
		}
		bool HasNamesAsText() const override { return true; }
	};

	// Counterpart of ReadLasting without the proxy. Both must accept and refuse the same bytes,
	// which HostileBytesEndInAnErrorFlag relies on.
	bool ReadDirectly(UObject* Object, const TArray<uint8>& Bytes, bool bSaveGame)
	{
		TDirect<FObjectReader> Reader(Bytes, bSaveGame);
		Object->Serialize(Reader);
		return !Reader.IsError();
	}

	// Collects messages by appending them without any separator, so a test that compares the text
	// needs a new or emptied collector.
	struct FLines : public FOutputDevice
	{
		FString Text;
		void Serialize(const TCHAR* V, ELogVerbosity::Type Verbosity, const FName& Category) override { Text += V; }
	};
}

TEST(Properties, EveryKindSurvivesTextBytesAndCopies)
{
	UKindObject* const Filled = MakeFilledObject();
	// These checks pin the imported values themselves. The comparisons further down would also
	// pass if both objects held the same wrong value.
	EXPECT_EQ(Filled->Int32, MAX_int32);
	EXPECT_EQ(Filled->Float, 0.1f);
	EXPECT_TRUE(Filled->bBitB && !Filled->bBitA);
	EXPECT_EQ(Filled->Text.ToString(), TEXT("Iron \"Ore\""));
	EXPECT_EQ(Filled->Struct.Parts[1].Item, FName(TEXT("Sand")));
	EXPECT_EQ(Filled->Map[TEXT("Right")].Amount, 9);
	EXPECT_EQ(Filled->Part->GetOuter(), Filled);
	EXPECT_EQ(Filled->Part->Inside->GetOuter(), Filled->Part);

	UKindObject* const FromText = NewObject<UKindObject>();
	for (TFieldIterator<FProperty> It(UKindObject::StaticClass()); It; ++It)
	{
		for (int32 Index = 0; Index < It->ArrayDim; ++Index)
		{
			FString Text;
			It->ExportTextItem_Direct(Text, It->ContainerPtrToValuePtr<void>(Filled, Index), nullptr, Filled, PPF_InstanceSubobjects);
			if (!It->IsA<FInterfaceProperty>() && !It->IsA<FDelegateProperty>()) // these name an object inside the first one
			{
				EXPECT_TRUE(It->ImportText_Direct(*Text, It->ContainerPtrToValuePtr<void>(FromText, Index), FromText, PPF_None))
					<< Say(It->GetName() + TEXT("=") + Text);
			}
		}
	}
	// The loop skipped these two, so FromText still has them empty. Taking them over makes both
	// objects name the same target for the comparison.
	FromText->Interface = Filled->Interface;
	FromText->Event = Filled->Event;
	ExpectSame(Filled, FromText, "text");

	TArray<uint8> Bytes;
	// The constructors do the whole work: this one serializes Filled into Bytes, and that of the
	// reader below fills FromMemory.
	FObjectWriter Writer(Filled, Bytes);
	UKindObject* const FromMemory = NewObject<UKindObject>();
	FObjectReader Reader(FromMemory, Bytes);
	EXPECT_FALSE(Reader.IsError());
	ExpectSame(Filled, FromMemory, "bytes of this process");

	TArray<uint8> Lasting;
	WriteLasting(Filled, Lasting, false);
	UKindObject* const FromBytes = NewObject<UKindObject>();
	EXPECT_TRUE(ReadLasting(FromBytes, Lasting, false));
	ExpectSame(Filled, FromBytes, "lasting bytes");

	UKindObject* const Copy = NewObject<UKindObject>();
	for (TFieldIterator<FProperty> It(UKindObject::StaticClass()); It; ++It)
	{
		// Covers all elements of a fixed array at once, so this loop needs no index, unlike the
		// one for text.
		It->CopyCompleteValue_InContainer(Copy, Filled);
	}
	ExpectSame(Filled, Copy, "copy");

	// A new object takes everything from its template, with own copies of the objects that it owns.
	UKindObject* const FromTemplate = NewObject<UKindObject>(GetTransientPackage(), UKindObject::StaticClass(), NAME_None, RF_NoFlags, Filled);
	// Interface refers to a part inside Filled, while the new object has a part of its own.
	// Setting it by hand lets both name the same object before they are compared.
	FromTemplate->Interface = Filled->Interface;
	ExpectSame(Filled, FromTemplate, "template");
	EXPECT_NE(FromTemplate->Part, Filled->Part);
	EXPECT_EQ(FromTemplate->Part->GetOuter(), FromTemplate);
	EXPECT_EQ(FromTemplate->Part->Inside->GetOuter(), FromTemplate->Part);
	// Names have to be unique only within one outer, so the copied part can keep its name in the
	// new owner.
	EXPECT_EQ(FromTemplate->PartList[0]->GetFName(), Filled->PartList[0]->GetFName());
}

TEST(Properties, WholeTagsAreTheSameBytes)
{
	UKindObject* const Filled = MakeFilledObject();
	for (const bool bSaveGame : { false, true })
	{
		TArray<uint8> Bytes, Direct;
		WriteLasting(Filled, Bytes, bSaveGame);
		TDirect<FObjectWriter> Writer(Direct, bSaveGame);
		Filled->Serialize(Writer);
		// Array equality compares each byte, so a tag that differs in size or order fails here
		// even if it could still be read.
		EXPECT_EQ(Bytes, Direct);

		UKindObject* const Loaded = NewObject<UKindObject>();
		// Reads what the proxy wrote, not Direct, so a mistake made alike in writing and reading
		// directly cannot cancel itself out.
		EXPECT_TRUE(ReadDirectly(Loaded, Bytes, bSaveGame));
		// Part and PartList lack the SaveGame flag and stay empty in Loaded after a save game, so
		// only flagged members are compared in that round.
		ExpectSame(Filled, Loaded, "whole tags", bSaveGame ? uint64(CPF_SaveGame) : uint64(CPF_AllFlags));
	}
}

TEST(Properties, SaveGameFilterWorksInsideContainers)
{
	UKindObject* const Object = NewObject<UKindObject>();
	// The 77 goes to Scratch, which is not saved. It differs from the default 5 and from the 1 set
	// below, so it would be noticed if it reached the bytes.
	Object->Struct = { TEXT("Ore"), 2, 77, {} };
	Object->Array.Add({ TEXT("Dust"), 3, 77, {} });
	Object->Map.Add(TEXT("Key"), { TEXT("Sand"), 4, 77, {} });
	TArray<uint8> Bytes;
	WriteLasting(Object, Bytes, true);

	UKindObject* const Loaded = NewObject<UKindObject>();
	Loaded->Struct.Scratch = 1;
	EXPECT_TRUE(ReadLasting(Loaded, Bytes, true));
	EXPECT_EQ(Loaded->Struct.Amount, 2);
	EXPECT_EQ(Loaded->Struct.Scratch, 1); // what is not saved stays as it is
	EXPECT_EQ(Loaded->Array[0].Amount, 3);
	// Elements of containers are newly made while loading, so Scratch has its initializer 5. The
	// plain Struct member is read in place and keeps the 1 it had before.
	EXPECT_EQ(Loaded->Array[0].Scratch, 5);
	EXPECT_EQ(Loaded->Map[TEXT("Key")].Amount, 4);
	EXPECT_EQ(Loaded->Map[TEXT("Key")].Scratch, 5);
}

TEST(Properties, OnlyDifferencesToTheDefaultsAreWritten)
{
	// This is the object that new instances start from, also in other tests, so the end of the
	// test puts it back. The checks in between use EXPECT, which does not leave the function on
	// failure.
	UKindObject* const Defaults = GetMutableDefault<UKindObject>();
	Defaults->Map = { { TEXT("Kept"), { TEXT("A") } }, { TEXT("Removed"), { TEXT("B") } } };
	UKindObject* const Object = NewObject<UKindObject>();
	TArray<uint8> Nothing;
	WriteLasting(Object, Nothing, true);

	// Against the defaults Kept and Removed, the object now has one entry less and one more. The
	// bytes must carry the removal as well as the addition.
	Object->Map.Remove(TEXT("Removed"));
	Object->Map.Add(TEXT("Added"), { TEXT("C") });
	Object->Int16 = 7;
	TArray<uint8> Bytes;
	WriteLasting(Object, Bytes, true);
	EXPECT_LT(Nothing.Num(), 16);

	// Defaults that changed since then hold for what was not written.
	Defaults->Int32 = 43;
	// Created after the change, so it starts with 43 and with both default entries. Reading then
	// takes Removed out and puts Added in, which leaves two.
	UKindObject* const Loaded = NewObject<UKindObject>();
	EXPECT_TRUE(ReadLasting(Loaded, Bytes, true));
	EXPECT_EQ(Loaded->Int32, 43);
	EXPECT_EQ(Loaded->Int16, 7);
	EXPECT_EQ(Loaded->Map.Num(), 2);
	EXPECT_TRUE(Loaded->Map.Contains(TEXT("Kept")) && Loaded->Map.Contains(TEXT("Added")));

	// What was removed stays away, also in archives that hold more than the differences.
	for (const bool bWholeContainers : { false, true })
	{
		// Serves both directions, so writer and reader always have the same flags. ArNoDelta also
		// writes members that equal their defaults; ArNoIntraPropertyDelta does the same for the
		// contents of containers.
		const auto Serialize = [bWholeContainers](FArchive& Bytes, UObject* Object)
		{
			FObjectAndNameAsStringProxyArchive Archive(Bytes, false);
			Archive.ArNoDelta = true;
			Archive.ArNoIntraPropertyDelta = bWholeContainers;
			Object->Serialize(Archive);
		};
		// A memory writer starts at offset zero and overwrites, so without this a longer earlier
		// result would leave its tail behind.
		Bytes.Reset();
		FMemoryWriter Writer(Bytes, true);
		Serialize(Writer, Object);
		FMemoryReader Reader(Bytes, true);
		// Starts with Removed from the defaults, so even data with the whole map has to replace
		// the entries rather than add to them.
		UKindObject* const Whole = NewObject<UKindObject>();
		Serialize(Reader, Whole);
		EXPECT_FALSE(Whole->Map.Contains(TEXT("Removed"))) << bWholeContainers;
		EXPECT_EQ(Whole->Map.Num(), 2) << bWholeContainers;
	}

	// 42 is the initializer of Int32, and the map is empty by default.
	Defaults->Int32 = 42;
	Defaults->Map.Empty();
}

TEST(Properties, OlderDataIsReadAsFarAsItFits)
{
	UKindOld* const Old = NewObject<UKindOld>();
	// The values differ from the initializers of UKindOld, since members equal to their defaults
	// would not be written at all.
	Old->Widened = -4;
	Old->Gone = TEXT("something");
	Old->Replaced.Add({ TEXT("Ore"), 5 });
	Old->Renamed = TEXT("Copper");
	Old->Other.Amount = 6;
	Old->Last = 10;
	TArray<uint8> Bytes;
	WriteLasting(Old, Bytes, true);

	UKindNew* const New = NewObject<UKindNew>();
	EXPECT_TRUE(ReadLasting(New, Bytes, true));
	EXPECT_EQ(New->Widened, -4.0); // another kind of number
	EXPECT_EQ(New->Replaced.Num(), 0); // other structures are not misread
	EXPECT_EQ(New->Renamed, FName(TEXT("Copper"))); // another kind of text
	EXPECT_EQ(New->Other, FVector(1, 2, 3));
	// The older data has no such member, so the initializer stays.
	EXPECT_EQ(New->Came, 11);
	// The last member shows that the reader skipped Gone and the structures that do not fit by
	// exactly their size. 10 can only come from the bytes, as the defaults are 9 in the old class
	// and 0 in the new one.
	EXPECT_EQ(New->Last, 10);
}

TEST(Properties, StructureWithoutMembersIsNeverEqual)
{
	const FKindOpaque A, B;
	// With no described members and no comparison of its own, the structure gives nothing to judge
	// by. Calling two values equal would let a write of differences drop Hidden, so even a value
	// and itself count as different.
	EXPECT_FALSE(FKindOpaque::StaticStruct()->CompareScriptStruct(&A, &B, 0));
	EXPECT_FALSE(FKindOpaque::StaticStruct()->CompareScriptStruct(&A, &A, 0));
}

TEST(Properties, MistakesInTextAreNamed)
{
	// Message is only the start of what is expected, which lets the row for Mode stop in the
	// middle of the list of values. Places count from zero: in ((Amount=1),(Amount=x)) the second
	// element is at fault and is named Array[1].Amount.
	const struct
	{
		const TCHAR* Member;
		const TCHAR* Text;
		const TCHAR* Message;
	} Cases[] = {
		{ TEXT("Int8"), TEXT("200"), TEXT("Int8: expected a whole number from -128 to 127, found '200'") },
		{ TEXT("UInt32"), TEXT("-1"), TEXT("UInt32: expected a whole number from 0 to 4294967295, found '-1'") },
		{ TEXT("Float"), TEXT("fast"), TEXT("Float: expected a number, found 'fast'") },
		{ TEXT("Bool"), TEXT("maybe"), TEXT("Bool: expected True or False, found 'maybe'") },
		{ TEXT("Mode"), TEXT("Quick"), TEXT("Mode: expected a value of EKindMode (Off, Slow, Fast") },
		{ TEXT("Array"), TEXT("((Amount=1),(Amount=x))"), TEXT("Array[1].Amount: expected a whole number from -2147483648 to 2147483647, found 'x'") },
		{ TEXT("Array"), TEXT("((Amount=1)"), TEXT("Array[0]: expected , or ), found nothing") },
		{ TEXT("Map"), TEXT("((Left))"), TEXT("Map[0]: expected , and a value, found nothing") },
		{ TEXT("Struct"), TEXT("Ore"), TEXT("Struct: expected the members of KindItem, like (A=1,B=2), found 'Ore'") },
		{ TEXT("Class"), TEXT("/Script/CoreUObject.Nowhere"), TEXT("Class: expected a class of Object that exists, found '/Script/CoreUObject.Nowhere'") },
		{ TEXT("Part"), TEXT("/Script/CoreUObject.Object"), TEXT("Part: expected a KindPart, found '/Script/CoreUObject.Object'") },
	};
	UKindObject* const Object = NewObject<UKindObject>();
	for (const auto& Case : Cases)
	{
		FLines Lines;
		const FProperty* const Property = UKindObject::StaticClass()->FindPropertyByName(Case.Member);
		EXPECT_FALSE(Property->ImportText_InContainer(Case.Text, Object, Object, PPF_None, &Lines)) << Say(Case.Text);
		EXPECT_TRUE(Lines.Text.StartsWith(Case.Message)) << Say(Lines.Text);
	}

	// What is right around the mistake is taken, and an unknown member is no failure.
	FLines Lines;
	const FProperty* const Struct = UKindObject::StaticClass()->FindPropertyByName(TEXT("Struct"));
	// Colour is reported but skipped as a whole, including its nested brackets, and the import
	// still succeeds.
	EXPECT_TRUE(Struct->ImportText_InContainer(TEXT("(Colour=(R=1),Amount=8)"), Object, Object, PPF_None, &Lines));
	EXPECT_EQ(Lines.Text, TEXT("Struct: KindItem has no member 'Colour'"));
	// The result is false because of Scratch, yet reading goes on behind the mistake and Amount
	// becomes 9.
	EXPECT_FALSE(Struct->ImportText_InContainer(TEXT("(Scratch=?,Amount=9)"), Object, Object, PPF_None, &Lines));
	EXPECT_EQ(Object->Struct.Amount, 9);

	// Each bracket may open another level. The import has to refuse this instead of calling itself
	// 100000 times.
	const FString Deep = FString::ChrN(100000, '(');
	EXPECT_FALSE(Struct->ImportText_InContainer(*(TEXT("(Parts=") + Deep), Object, Object, PPF_None, &Lines));
}

namespace
{
	// A fixed start value makes each run damage the data in the same way, so a failing round can
	// be repeated.
	struct FRandom
	{
		uint32 State = 12345;

		uint32 operator()(uint32 Max)
		{
			State = State * 1664525u + 1013904223u;
			// Drops the low bits, which repeat after short periods in this kind of generator. Max
			// must not be zero. From the start value 12345 the first state is 87628868, the shift
			// gives 342300, and Next(3) returns 0.
			return (State >> 8) % Max;
		}
	};
}

TEST(Properties, HostileTextIsOnlyAMistake)
{
	// Mostly characters that mean something in the text form, as those reach more of the parser
	// than random letters would.
	const FString Letters = TEXT("()\"',=.\\[]:/0 9aN-+\n");
	FRandom Next;
	FLines Lines;
	UKindObject* const Object = NewObject<UKindObject>();
	for (const FKindText& Kind : KindTexts)
	{
		const FProperty* const Property = UKindObject::StaticClass()->FindPropertyByName(Kind.Member);
		for (int32 Round = 0; Round < 300; ++Round)
		{
			FString Text = Kind.Text;
			// One to three changes. The check for empty text is needed because a cut can leave
			// nothing, and Next(0) would divide by zero.
			for (uint32 Change = 0, Changes = 1 + Next(3); Change < Changes && !Text.IsEmpty(); ++Change)
			{
				const int32 At = Next(Text.Len());
				// Two results out of three replace a character, the third cuts the text at that
				// place. The cast gives both branches the type void.
				Next(3) ? void(Text[At] = Letters[Next(Letters.Len())]) : Text.LeftInline(At);
			}
			// The result is ignored, because a change may leave the text valid. The test is that
			// each import returns at all.
			Property->ImportText_InContainer(*Text, Object, Object, PPF_None, &Lines);
			Lines.Text.Reset();
		}
	}
}

TEST(Properties, HostileBytesEndInAnErrorFlag)
{
	UKindObject* const Filled = MakeFilledObject();
	TArray<uint8> Good;
	WriteLasting(Filled, Good, false);

	FRandom Next;
	UKindObject* const Target = NewObject<UKindObject>();
	for (int32 Round = 0; Round < 20000; ++Round)
	{
		TArray<uint8> Bytes = Good;
		for (uint32 Change = 0, Changes = 1 + Next(4); Change < Changes; ++Change)
		{
			const int32 At = Next(Bytes.Num());
			switch (Next(4))
			{
			case 0: Bytes[At] = uint8(Next(256)); break;
			case 1: Bytes[At] ^= 1 << Next(8); break;
			// Keeps at least one byte, so the next change can still pick a position.
			case 2: Bytes.SetNum(At + 1); break;
			case 3:
				// Counts and sizes at their limits
				for (int32 Byte = At; Byte < FMath::Min(At + 4, Bytes.Num()); ++Byte)
				{
					// Four bytes ff ff ff 7f read as a little-endian int32 give 2147483647. With
					// At = 10, bytes 10 to 12 become ff and byte 13 becomes 7f; near the end fewer
					// are written.
					Bytes[Byte] = Byte == At + 3 ? 0x7f : 0xff;
				}
				break;
			}
		}
		// Damaged bytes may still be readable, so neither result is expected for itself. Only the
		// agreement of both readers is checked.
		EXPECT_EQ(ReadLasting(Target, Bytes, false), ReadDirectly(Target, Bytes, false)) << Round;
	}
}

TEST(Properties, NestedDataCannotExhaustTheStack)
{
	FKindItem Item;
	FKindItem* Deepest = &Item;
	for (int32 Depth = 0; Depth < 1000; ++Depth)
	{
		// Each list gets a single element, so it never grows again and the pointer to that element
		// stays valid.
		Deepest = &Deepest->Parts.AddDefaulted_GetRef();
	}
	TArray<uint8> Bytes;
	FMemoryWriter Writer(Bytes);
	FKindItem::StaticStruct()->SerializeItem(Writer, &Item, nullptr);

	FKindItem Loaded;
	FMemoryReader Reader(Bytes);
	FKindItem::StaticStruct()->SerializeItem(Reader, &Loaded, nullptr);
	// The reader must stop at some depth and set its flag, instead of following all 1000 levels.
	EXPECT_TRUE(Reader.IsError());
}

TEST(Properties, ConfigurationReachesEveryKind)
{
	FConfigCacheIni* const Before = GConfig;
	FConfigCacheIni Config;
	// Keeps the configuration in memory, so the test neither reads nor leaves files.
	Config.DisableFileOperations();
	GConfig = &Config;

	UKindObject* const Filled = MakeFilledObject();
	// The last argument keeps the values out of the class defaults. Otherwise Loaded would be
	// created with them, and the comparison would prove nothing about LoadConfig.
	Filled->SaveConfig(CPF_Config, nullptr, nullptr, false);
	UKindObject* const Loaded = NewObject<UKindObject>();
	Loaded->LoadConfig();
	ExpectSame(Filled, Loaded, "configuration", CPF_Config);

	// Lists stand in one line or in many.
	const FString Section = UKindObject::StaticClass()->GetPathName();
	// Array gets one line for each element, Map a single line with one pair, and Set a line with
	// an empty list. Loaded still has two entries in each from the first load, so the counts 2, 1
	// and 0 also show that old entries are replaced.
	Config.SetArray(*Section, TEXT("Array"), { TEXT("(Item=A)"), TEXT("(Item=B,Amount=2)") }, TEXT("PropertyTest"));
	Config.SetString(*Section, TEXT("Map"), TEXT("(Key,(Item=A))"), TEXT("PropertyTest"));
	Config.SetString(*Section, TEXT("Set"), TEXT("()"), TEXT("PropertyTest"));
	Loaded->LoadConfig();
	EXPECT_EQ(Loaded->Array.Num(), 2);
	EXPECT_EQ(Loaded->Array[1].Amount, 2);
	EXPECT_EQ(Loaded->Map.Num(), 1);
	EXPECT_EQ(Loaded->Set.Num(), 0);

	// Config ends with this function, and GConfig must not point to it afterwards.
	GConfig = Before;
}

TEST(Properties, ReferencesAreFoundInDeclarationOrder)
{
	// Offers the functions that the schema calls on a visitor. Both kinds of reference go into one
	// list in the order of the calls, and empty ones are left out, such as the None in PartList.
	struct FVisitor
	{
		TArray<UObject*> Found;
		void HandleReference(UObject*& Reference, const FProperty* Property) { HandleKeptReference(Reference, Property); }
		void HandleKeptReference(UObject*& Reference, const FProperty* Property)
		{
			if (Reference)
			{
				Found.Add(Reference);
			}
		}
		FReferenceCollector& GetCollector() { std::abort(); }
	} Visitor;

	UKindObject* const Object = MakeFilledObject();
	FReferenceSchema::Of(Object->GetClass()).Visit(Object, Visitor);
	// The first part appears twice, once through Interface and once through Part. Weak and soft
	// references do not count, and the parts inside a part are missing because the visit does not
	// go into the objects it finds.
	const TArray<UObject*> Expected = { Object->Object, Object->Class.Get(), Object->Interface.GetObject(), Object->Part, Object->PartList[0] };
	EXPECT_TRUE(Visitor.Found == Expected);
}
