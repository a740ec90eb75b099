/*
 * Tests access to properties by name, on an object whose members are protected. The first test
 * reads and writes the right types, the second watches the neighbours of a changed bool, and the
 * third goes through a table of wrong uses. Such a use must throw a logic_error that names the
 * class and the property, rather than convert the value or touch foreign memory.
 */
#include "GameFramework/Pawn.h"
#include "SetValue.h"
#include "ValueKinds.h"

using testing::HasSubstr;
using testing::ThrowsMessage;

TEST(ValueOf, ReadsAndWritesEachKindOfValue)
{
	UValueOwner* const Owner = NewObject<UValueOwner>();
	EXPECT_EQ(ValueOf<int32>(Owner, TEXT("Number")), 7);
	EXPECT_EQ(ValueOf<float>(Owner, TEXT("Length")), 1.5f);
	// The third argument is an index into a fixed array, counted from 0.
	EXPECT_EQ(ValueOf<int32>(Owner, TEXT("Row"), 2), 3);
	EXPECT_EQ(ValueOf<EValueKind>(Owner, TEXT("Kind")), EValueKind::Rare);
	EXPECT_EQ(ValueOf<FName>(Owner, TEXT("Name")), TEXT("Ada"));
	EXPECT_EQ(ValueOf<FString>(Owner, TEXT("String")), TEXT("Clay"));
	EXPECT_TRUE(ValueOf<FText>(Owner, TEXT("Text")).IsEmpty());
	EXPECT_EQ(ValueOf<FVector>(Owner, TEXT("Place")), FVector(1, 2, 3));
	EXPECT_TRUE(ValueOf<TArray<float>>(Owner, TEXT("Lengths")).IsEmpty());
	EXPECT_TRUE(ValueOf<TArray<TObjectPtr<AActor>>>(Owner, TEXT("Actors")).IsEmpty());
	EXPECT_TRUE(ValueOf<TSet<FName>>(Owner, TEXT("Names")).IsEmpty());
	// ValueOf returns a reference into the object, so what is added here is found by the next
	// call.
	ValueOf<TMap<FName, int32>>(Owner, TEXT("Counts")).Add(TEXT("Clay"), 3);
	// The extra parentheses keep the macro from splitting its argument at the comma in TMap<FName,
	// int32>.
	EXPECT_EQ((ValueOf<TMap<FName, int32>>(Owner, TEXT("Counts"))[TEXT("Clay")]), 3);

	// A reference takes each object that its class allows, and a setter need not name that class.
	APawn* const Pawn = GetMutableDefault<APawn>();
	SetValue(Owner, TEXT("Actor"), Pawn);
	EXPECT_EQ(ValueOf<TObjectPtr<AActor>>(Owner, TEXT("Actor")), Pawn);
	SetValue(Owner, TEXT("Seen"), Pawn);
	EXPECT_EQ(ValueOf<TWeakObjectPtr<AActor>>(Owner, TEXT("Seen")).Get(), Pawn);
	SetValue(Owner, TEXT("Class"), APawn::StaticClass());
	EXPECT_EQ(ValueOf<TSubclassOf<AActor>>(Owner, TEXT("Class")), APawn::StaticClass());
	// Null needs no type of its own to be accepted as a reference.
	SetValue(Owner, TEXT("Actor"), nullptr);
	EXPECT_FALSE(ValueOf<TObjectPtr<AActor>>(Owner, TEXT("Actor")));
}

TEST(ValueOf, ABoolDoesNotTouchItsNeighbours)
{
	const TCHAR* const Names[] = { TEXT("Flag"), TEXT("BitA"), TEXT("BitB"), TEXT("BitC") };
	// Both backgrounds are needed: a write that clears neighbours shows only among set ones, and a
	// write that sets them only among cleared ones.
	for (const bool bOthers : { false, true })
	{
		for (const TCHAR* const Changed : Names)
		{
			UValueOwner* const Owner = NewObject<UValueOwner>();
			for (const TCHAR* const Name : Names)
			{
				ValueOf<bool>(Owner, Name) = bOthers;
			}
			SetValue(Owner, Changed, !bOthers);
			for (const TCHAR* const Name : Names)
			{
				// The changed value must be the opposite of bOthers, and the rest equal to it.
				// With bOthers true, the changed name gives true != true, so false is expected.
				EXPECT_EQ(ValueOf<bool>(Owner, Name), (Name == Changed) != bOthers) << TCHAR_TO_UTF8(Name);
			}
		}
	}
}

TEST(ValueOf, EndsTheTestWithClassAndNameIfThePropertyIsMissingOrOfAnotherType)
{
	// The cases share this object, which works because each of them must throw before it changes
	// anything.
	UValueOwner* const Owner = NewObject<UValueOwner>();
	// No number is converted: Length is a float and takes neither 2 nor 2.0. A uint8 does not
	// stand for a bit or an enum, nor a base class for a derived one or the reverse. Row has three
	// elements, so 3 and -1 are the nearest indices outside. "Nunber" is misspelt on purpose and
	// names no property.
	const struct
	{
		const char* Name;
		TFunction<void(const TCHAR* Name)> Use;
	} Cases[] = {
		{ "Nunber", [=](const TCHAR* Name) { ValueOf<int32>(Owner, Name); } },
		{ "Nunber", [=](const TCHAR* Name) { SetValue(Owner, Name, Owner); } },
		{ "Number", [=](const TCHAR* Name) { ValueOf<float>(Owner, Name); } },
		{ "Number", [=](const TCHAR* Name) { ValueOf<uint32>(Owner, Name); } },
		{ "Number", [=](const TCHAR* Name) { ValueOf<int64>(Owner, Name); } },
		{ "Number", [=](const TCHAR* Name) { ValueOf<bool>(Owner, Name); } },
		{ "Number", [=](const TCHAR* Name) { SetValue(Owner, Name, Owner); } },
		{ "Length", [=](const TCHAR* Name) { SetValue(Owner, Name, 2); } },
		{ "Length", [=](const TCHAR* Name) { SetValue(Owner, Name, 2.0); } },
		{ "Flag", [=](const TCHAR* Name) { ValueOf<uint8>(Owner, Name); } },
		{ "BitB", [=](const TCHAR* Name) { ValueOf<uint8>(Owner, Name); } },
		{ "Row", [=](const TCHAR* Name) { ValueOf<int32>(Owner, Name, 3); } },
		{ "Row", [=](const TCHAR* Name) { ValueOf<int32>(Owner, Name, -1); } },
		{ "Kind", [=](const TCHAR* Name) { ValueOf<EOtherKind>(Owner, Name); } },
		{ "Kind", [=](const TCHAR* Name) { ValueOf<uint8>(Owner, Name); } },
		{ "Name", [=](const TCHAR* Name) { ValueOf<FString>(Owner, Name); } },
		{ "String", [=](const TCHAR* Name) { ValueOf<FText>(Owner, Name); } },
		{ "Place", [=](const TCHAR* Name) { ValueOf<FRotator>(Owner, Name); } },
		{ "Actor", [=](const TCHAR* Name) { ValueOf<TObjectPtr<APawn>>(Owner, Name); } },
		{ "Actor", [=](const TCHAR* Name) { ValueOf<TWeakObjectPtr<AActor>>(Owner, Name); } },
		{ "Actor", [=](const TCHAR* Name) { SetValue(Owner, Name, Owner); } },
		{ "Class", [=](const TCHAR* Name) { ValueOf<TSubclassOf<APawn>>(Owner, Name); } },
		{ "Class", [=](const TCHAR* Name) { SetValue(Owner, Name, UValueOwner::StaticClass()); } },
		{ "Lengths", [=](const TCHAR* Name) { ValueOf<TArray<double>>(Owner, Name); } },
		{ "Lengths", [=](const TCHAR* Name) { ValueOf<TSet<float>>(Owner, Name); } },
		{ "Actors", [=](const TCHAR* Name) { ValueOf<TArray<TObjectPtr<UObject>>>(Owner, Name); } },
		{ "Names", [=](const TCHAR* Name) { ValueOf<TSet<FString>>(Owner, Name); } },
		{ "Counts", [=](const TCHAR* Name) { ValueOf<TMap<FName, float>>(Owner, Name); } },
		{ "Counts", [=](const TCHAR* Name) { ValueOf<TMap<FString, int32>>(Owner, Name); } },
	};
	// By reference, because the message derives the number of the case from the address of Case
	// within the table.
	for (const auto& Case : Cases)
	{
		// The class appears without its U, as in "ValueOwner::Length ". The space at the end
		// matters: without it, a message about Lengths would pass for Length.
		EXPECT_THAT([&] { Case.Use(*FString(Case.Name)); }, ThrowsMessage<std::logic_error>(HasSubstr(std::string("ValueOwner::") + Case.Name + " ")))
			<< &Case - Cases;
	}
}
