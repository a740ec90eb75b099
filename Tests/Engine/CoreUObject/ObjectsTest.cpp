// What objects are made of, how they are found, what they answer.

#include <gtest/gtest.h>

#include "Misc/ConfigCacheIni.h"
#include "Misc/StringOutputDevice.h"
#include "ObjectKinds.h"
#include "UObject/ContentClass.h"
#include "UObject/CoreNet.h"
#include "UObject/CoreRedirects.h"
#include "UObject/Package.h"
#include "UObject/ScriptInterface.h"
#include "UObject/SoftObjectPtr.h"
#include "UObject/UObjectHash.h"
#include "UObject/UObjectIterator.h"
#include "UObject/UnrealType.h"

namespace
{
	// CreatePackage returns the existing package if the name is taken, so two calls with one name
	// share an outer.
	UObject* MakeOuter(const TCHAR* Name) { return CreatePackage(Name); }
}

TEST(Parts, AreMadeByTheConstructorAndBelongToTheirObject)
{
	UTestOwner* Owner = NewObject<UTestOwner>();
	ASSERT_TRUE(Owner->Left && Owner->Right && Owner->Extra && Owner->Deep && Owner->Deep->Inner);
	EXPECT_EQ(Owner->Left->GetOuter(), Owner);
	EXPECT_EQ(Owner->Left->GetName(), TEXT("Left"));
	EXPECT_TRUE(Owner->Left->IsDefaultSubobject());
	EXPECT_EQ(Owner->Left->Neighbour, Owner->Right);
	EXPECT_EQ(Owner->GetDefaultSubobjectByName(TEXT("Right")), Owner->Right);
	// The default object has a Left of its own, which an instance must not share.
	EXPECT_NE(Owner->Left, GetDefault<UTestOwner>()->Left);

	TArray<UObject*> Parts;
	Owner->GetDefaultSubobjects(Parts);
	// Parts come in the order in which the constructor made them. Inner is absent because it
	// belongs to Deep.
	EXPECT_EQ(Parts, (TArray<UObject*>{ Owner->Left, Owner->Right, Owner->Extra, Owner->Deep }));
}

TEST(Parts, CanBeReplacedAndLeftOutByASubclass)
{
	UTestChild* Child = NewObject<UTestChild>();
	EXPECT_TRUE(Child->Right->IsA<UTestOtherPart>());
	EXPECT_EQ(Child->Right->Value, 2);
	// The parent constructor asked for Extra, but the initializer of the subclass declined it.
	EXPECT_EQ(Child->Extra, nullptr);
	EXPECT_FALSE(Child->Left->IsA<UTestOtherPart>());
	EXPECT_TRUE(Child->Deep->Inner->IsA<UTestOtherPart>());
	// The nested override belongs to the subclass alone and must not leak into the parent class.
	EXPECT_FALSE(NewObject<UTestOwner>()->Deep->Inner->IsA<UTestOtherPart>());
}

// Builds a class from content, derives a second one from it, and expects instances of both to
// start from the edited defaults, with their own copies of the parts.
TEST(Defaults, OfContentWinOverTheConstructorAndReachEveryPart)
{
	FContentClassBuilder Builder(MakeOuter(TEXT("/Game/Defaults")), TEXT("Owner_C"), UTestOwner::StaticClass());
	// The callback edits the default object of the new class, after its constructor has made the
	// parts.
	UClass* Class = Builder.Finish(
		[](UObject* Object)
		{
			UTestOwner* Defaults = static_cast<UTestOwner*>(Object);
			Defaults->Title = TEXT("content");
			Defaults->Left->Value = 50;
			Defaults->Deep->Inner->Value = 60;
			// Instanced objects that no constructor makes, deep inside a structure and an array.
			Defaults->Lists.AddDefaulted(2);
			// Its outer is the default object, so each instance must receive a copy of it.
			UTestPart* Listed = NewObject<UTestPart>(Defaults, TEXT("Listed"));
			Listed->Value = 70;
			// Nested one level deeper, so that copying has to follow the parts of a part as well.
			Listed->Neighbour = NewObject<UTestPart>(Listed, TEXT("Nested"));
			Defaults->Lists[1].Parts.Add(Listed);
			// What lies outside of the defaults is shared.
			Defaults->Lists[0].Parts.Add(NewObject<UTestPart>(CreatePackage(TEXT("/Game/Defaults")), TEXT("Shared")));
		});

	const UTestOwner* Defaults = GetDefault<UTestOwner>(Class);
	EXPECT_EQ(Defaults->GetPathName(), TEXT("/Game/Defaults.Default__Owner_C"));
	EXPECT_EQ(Defaults->GetWorld(), nullptr);
	// The part of the default object counts as loaded once. NumPostLoads is not a property, so
	// instances, checked below, start again at 0.
	EXPECT_EQ(Defaults->Left->NumPostLoads, 1);

	FContentClassBuilder ChildBuilder(MakeOuter(TEXT("/Game/Defaults")), TEXT("Child_C"), Class);
	// Changes Count only; all else has to come from the parent content class.
	UClass* ChildClass = ChildBuilder.Finish([](UObject* Object) { static_cast<UTestOwner*>(Object)->Count = 99; });

	for (UClass* Each : { Class, ChildClass })
	{
		UTestOwner* Owner = NewObject<UTestOwner>(GetTransientPackage(), Each);
		EXPECT_EQ(Owner->Title, TEXT("content"));
		// 10 is the native initial value, which the first content class leaves alone.
		EXPECT_EQ(Owner->Count, Each == Class ? 10 : 99);
		EXPECT_EQ(Owner->Left->Value, 50);
		EXPECT_EQ(Owner->Left->GetOuter(), Owner);
		// The reference must lead to the Right of this owner, not to that of the defaults it was
		// copied from.
		EXPECT_EQ(Owner->Left->Neighbour, Owner->Right);
		EXPECT_EQ(Owner->Left->NumPostLoads, 0);
		EXPECT_EQ(Owner->Deep->Inner->Value, 60);
		EXPECT_EQ(Owner->Deep->Inner->GetOuter(), Owner->Deep);

		ASSERT_EQ(Owner->Lists.Num(), 2);
		ASSERT_EQ(Owner->Lists[1].Parts.Num(), 1);
		// Still the one object in the package: its outer is not the defaults, so it is referred to
		// and not copied.
		EXPECT_EQ(Owner->Lists[0].Parts[0]->GetPathName(), TEXT("/Game/Defaults.Shared"));
		UTestPart* Listed = Owner->Lists[1].Parts[0];
		EXPECT_EQ(Listed->GetPathName(Owner), TEXT("Listed"));
		EXPECT_EQ(Listed->GetOuter(), Owner);
		EXPECT_EQ(Listed->Value, 70);
		EXPECT_EQ(Listed->Neighbour->GetOuter(), Listed);
		EXPECT_EQ(Listed->Neighbour->GetName(), TEXT("Nested"));
		// The child class has its own default object with its own Listed, and that one is the
		// archetype, not the one of the parent class.
		EXPECT_EQ(Listed->GetArchetype(), GetDefault<UTestOwner>(Each)->Lists[1].Parts[0]);
	}
}

TEST(Defaults, OfATemplateAreCopiedWithItsParts)
{
	UTestOwner* Template = NewObject<UTestOwner>();
	Template->Count = 3;
	// Transient concerns saving; a copy made from a template still takes the value, as expected
	// below.
	Template->Passing = 4;
	Template->Right->Value = 5;
	// Made after construction, so no constructor of the copy would create it. It must be copied
	// because the template is its outer.
	Template->Left->Neighbour = NewObject<UTestPart>(Template, TEXT("Late"));

	UTestOwner* Copy = NewObject<UTestOwner>(GetTransientPackage(), TEXT("FromTemplate"), RF_NoFlags, Template);
	EXPECT_EQ(Copy->Count, 3);
	EXPECT_EQ(Copy->Passing, 4);
	EXPECT_EQ(Copy->Right->Value, 5);
	EXPECT_EQ(Copy->Right->GetOuter(), Copy);
	EXPECT_EQ(Copy->Left->Neighbour->GetPathName(Copy), TEXT("Late"));

	UTestOwner* Duplicate = DuplicateObject(Template, GetTransientPackage());
	EXPECT_EQ(Duplicate->Count, 3);
	// Checking the outer and the identity shows that the part was duplicated too, and that the
	// reference was turned to the duplicate.
	EXPECT_EQ(Duplicate->Left->Neighbour->GetOuter(), Duplicate);
	EXPECT_NE(Duplicate->Left->Neighbour, Template->Left->Neighbour);
}

TEST(Names, PathsLeadToObjects)
{
	UObject* Map = NewObject<UTestNode>(MakeOuter(TEXT("/Game/PathMap")), TEXT("PathMap"));
	UObject* Level = NewObject<UTestNode>(Map, TEXT("PersistentLevel"));
	UObject* Actor = NewObject<UTestNode>(Level, TEXT("Actor_1"));
	UObject* Component = NewObject<UTestNode>(Actor, TEXT("Component"));
	// A dot follows the package, a colon follows the top-level object, and dots separate whatever
	// lies below it.
	const TCHAR* Path = TEXT("/Game/PathMap.PathMap:PersistentLevel.Actor_1.Component");
	EXPECT_EQ(Component->GetPathName(), Path);
	// The path stops short of the outer given, so Level itself is not part of it.
	EXPECT_EQ(Component->GetPathName(Level), TEXT("Actor_1.Component"));
	EXPECT_EQ(Component->GetTypedOuter<UPackage>(), Map->GetOutermost());

	EXPECT_EQ(FindObject<UObject>(nullptr, Path), Component);
	// The quoted form with the class in front is accepted as well.
	EXPECT_EQ(FindObject<UTestNode>(nullptr, TEXT("TestNode'/Game/PathMap.PathMap:PersistentLevel.Actor_1.Component'")), Component);
	EXPECT_EQ(FindObject<UObject>(Level, TEXT("Actor_1")), Actor);
	// An object exists at this path, but it has the wrong class, so the search yields null.
	EXPECT_EQ(FindObject<UTestOwner>(nullptr, Path), nullptr);
	EXPECT_EQ(FindObject<UClass>(nullptr, TEXT("/Script/TestCoreUObject.TestNode")), UTestNode::StaticClass());
	// The soft pointer finds an object that is already in memory by its path, without loading.
	EXPECT_EQ(TSoftObjectPtr<UTestNode>(FSoftObjectPath(Path)).Get(), Component);
	EXPECT_EQ(FSoftObjectPath(Component).GetSubPathString(), TEXT("PersistentLevel.Actor_1.Component"));

	// Paths are built from the chain of outers, so renaming the actor also moves the component:
	// the old path finds nothing and the new one finds it.
	EXPECT_TRUE(Actor->Rename(TEXT("Actor_2")));
	EXPECT_EQ(FindObject<UObject>(nullptr, Path), nullptr);
	EXPECT_EQ(FindObject<UObject>(nullptr, TEXT("/Game/PathMap.PathMap:PersistentLevel.Actor_2.Component")), Component);
}

TEST(Names, GeneratedOnesNeverMeetRestoredOnes)
{
	UObject* Outer = NewObject<UTestNode>();
	const FName First = NewObject<UTestNode>(Outer)->GetFName();
	// Same text with a number 3 higher, which puts it in the way of names generated soon after
	// First.
	const FName Restored(First, First.GetNumber() + 3);
	UTestNode* Old = NewObject<UTestNode>(Outer, Restored);
	TSet<FName> Names{ First, Restored };
	for (int32 Index = 0; Index < 10; ++Index)
	{
		bool bKnown = false;
		// bKnown becomes true if the set already holds the name. Ten new objects are enough to run
		// past the gap of 3.
		Names.Add(NewObject<UTestNode>(Outer)->GetFName(), &bKnown);
		EXPECT_FALSE(bKnown);
	}
	EXPECT_EQ(Old->GetFName(), Restored);

	// A number at the end of the range does not use the range up.
	NewObject<UTestNode>(Outer, FName(First, MAX_int32));
	EXPECT_LT(NewObject<UTestNode>(Outer)->GetFName().GetNumber(), MAX_int32 - 1000);
}

TEST(Names, RedirectsAndMissingObjects)
{
	const FCoreRedirect Redirects[] = { { ECoreRedirectFlags::Type_Class, TEXT("/Script/OldGame.OldNode"), TEXT("/Script/TestCoreUObject.TestNode") },
		{ ECoreRedirectFlags::Type_Package, TEXT("/Game/OldPlace"), TEXT("/Game/NewPlace") } };
	// Redirects apply to the whole process, so the test takes them back at its end with the same
	// list and source name.
	FCoreRedirects::AddRedirectList(MakeArrayView(Redirects), TEXT("Test"));
	UObject* Asset = NewObject<UTestNode>(MakeOuter(TEXT("/Game/NewPlace")), TEXT("Asset"));
	EXPECT_EQ(LoadObject<UClass>(nullptr, TEXT("/Script/OldGame.OldNode")), UTestNode::StaticClass());
	// A package redirect carries the objects inside along: OldPlace.Asset is found as
	// NewPlace.Asset.
	EXPECT_EQ(LoadObject<UObject>(nullptr, TEXT("/Game/OldPlace.Asset")), Asset);
	// No redirect matches this name, so it must come back whole, including the part after the
	// colon.
	EXPECT_EQ(FCoreRedirects::GetRedirectedName(ECoreRedirectFlags::Type_Object, FCoreRedirectObjectName(TEXT("/Game/Map.Map:Level.Thing"))).ToString(),
		TEXT("/Game/Map.Map:Level.Thing"));

	const FCoreRedirectObjectName Gone(TEXT("/Game/Gone.Gone_C"));
	// The failed load is what marks the class as known to be missing. LOAD_Quiet is passed because
	// the failure is expected.
	EXPECT_EQ(LoadClass<UObject>(nullptr, TEXT("/Game/Gone.Gone_C"), nullptr, LOAD_Quiet), nullptr);
	EXPECT_TRUE(FCoreRedirects::IsKnownMissing(ECoreRedirectFlags::Type_Class, Gone));
	ForgetMissingObjects();
	EXPECT_FALSE(FCoreRedirects::IsKnownMissing(ECoreRedirectFlags::Type_Class, Gone));
	FCoreRedirects::RemoveRedirectList(MakeArrayView(Redirects), TEXT("Test"));
}

TEST(Names, TheConfigurationListsWhatWasRenamedOrRemoved)
{
	FConfigCacheIni Cache;
	// Declared after Cache and so destroyed before it: GConfig points to its former value again
	// before Cache ends.
	const TGuardValue<FConfigCacheIni*> Guard(GConfig, &Cache);
	const FString File = TEXT("Redirects.ini");
	// One entry gives a new name and the other marks a removal; the checks below keep the two
	// apart.
	GConfig->SetArray(TEXT("CoreRedirects"), TEXT("ClassRedirects"),
		{ TEXT("(OldName=\"/Game/Oven.Oven_C\",NewName=\"/Game/Kiln.Kiln_C\")"), TEXT("(OldName=\"/Game/Stove.Stove_C\",Removed=True)") }, File);
	EXPECT_TRUE(FCoreRedirects::ReadRedirectsFromIni(File));

	const FCoreRedirectObjectName Renamed(TEXT("/Game/Oven.Oven_C")), Removed(TEXT("/Game/Stove.Stove_C"));
	EXPECT_EQ(FCoreRedirects::GetRedirectedName(ECoreRedirectFlags::Type_Class, Renamed).ToString(), TEXT("/Game/Kiln.Kiln_C"));
	// A renamed class has a successor and must not count as removed.
	EXPECT_FALSE(FCoreRedirects::IsKnownMissing(ECoreRedirectFlags::Category_Removed, Renamed));
	EXPECT_TRUE(FCoreRedirects::IsKnownMissing(ECoreRedirectFlags::Category_Removed, Removed));
}

TEST(Functions, ContentAnswersEvents)
{
	FContentClassBuilder Builder(MakeOuter(TEXT("/Game/Events")), TEXT("Loud_C"), UTestOwner::StaticClass());
	FString Error;
	// Unfit takes an int32 where the event has an FString, so it is refused, and the error names
	// the parameter that was expected.
	EXPECT_FALSE(Builder.AddFunction(TEXT("Describe"), TEXT("/Script/TestCoreUObject.TestBodies:Unfit"), Error));
	EXPECT_TRUE(Error.Contains(TEXT("FString Text"))) << testing::PrintToString(Error);
	// SetCount is not an event that content may answer, and its parameters differ from those of
	// the body too.
	EXPECT_FALSE(Builder.AddFunction(TEXT("SetCount"), TEXT("/Script/TestCoreUObject.TestBodies:DescribeLoudly"), Error));
	// The refusals above leave the builder usable. Functions have to be added before Finish makes
	// the class.
	EXPECT_TRUE(Builder.AddFunction(TEXT("Describe"), TEXT("/Script/TestCoreUObject.TestBodies:DescribeLoudly"), Error)) << testing::PrintToString(Error);
	UClass* Class = Builder.Finish();

	FString Text;
	UTestOwner* Native = NewObject<UTestOwner>();
	// The native body: 6 characters divided by 2 give 3, and the first 2 characters are "ab".
	EXPECT_EQ(Native->Describe(TEXT("abcdef"), 2, Text), 3);
	EXPECT_EQ(Text, TEXT("ab"));
	UTestOwner* Loud = NewObject<UTestOwner>(GetTransientPackage(), Class, TEXT("Loudly"));
	// The same C++ call now ends in DescribeLoudly, which returns the negated limit and puts the
	// text in capitals.
	EXPECT_EQ(Loud->Describe(TEXT("abcdef"), 2, Text), -2);
	EXPECT_EQ(Text, TEXT("Loudly says ABCDEF"));

	// The class owns the function it overrides, while SetCount is still found in the native
	// parent.
	EXPECT_EQ(Class->FindFunctionByName(TEXT("Describe"))->GetOuter(), Class);
	EXPECT_EQ(Class->FindFunctionByName(TEXT("SetCount"))->GetOuter(), UTestOwner::StaticClass());
	EXPECT_TRUE(Class->IsFunctionImplementedInScript(TEXT("Describe")));
	EXPECT_EQ(Class->FindFunctionByName(TEXT("SetCount"), EIncludeSuperFlag::ExcludeSuper), nullptr);
}

TEST(Functions, NetworkCallsGoWhereTheObjectSays)
{
	UTestOwner* Owner = NewObject<UTestOwner>();
	// In this mode the call goes to CallRemoteFunction, which only notes the name, so Count stays
	// at 10.
	Owner->Callspace = FunctionCallspace::Remote;
	Owner->Server_Pay(1);
	EXPECT_EQ(Owner->Count, 10);
	EXPECT_EQ(Owner->RemoteCalls, TArray<FName>{ TEXT("Server_Pay") });

	Owner->Callspace = FunctionCallspace::Local;
	Owner->Server_Pay(1);
	EXPECT_EQ(Owner->Count, 9);
	// Clears earlier reasons, so that one found below stems from the refused payment. Had -5 been
	// carried out, Count would be 14.
	RPC_ResetLastFailedReason();
	Owner->Server_Pay(-5);
	EXPECT_EQ(Owner->Count, 9);
	EXPECT_NE(RPC_GetLastFailedReason(), nullptr);
}

TEST(Functions, AreCalledByNameWithArgumentsAsTyped)
{
	FStringOutputDevice Output;
	UTestOwner* Owner = NewObject<UTestOwner>();
	// The last string parameter takes the rest of the line, spaces included and without quotes.
	EXPECT_TRUE(Owner->CallFunctionByNameWithArguments(TEXT("SetCount 7 because I say so"), Output, nullptr));
	EXPECT_EQ(Owner->Count, 7);
	EXPECT_EQ(Owner->Title, TEXT("because I say so"));
	// "many" is not a number: the function is found, hence true, but it does not run, and the
	// complaint goes to Output.
	EXPECT_TRUE(Owner->CallFunctionByNameWithArguments(TEXT("SetCount many"), Output, nullptr));
	EXPECT_EQ(Owner->Count, 7);
	EXPECT_FALSE(Output.IsEmpty());
	// HandleEvent is not marked Exec, so it cannot be called this way.
	EXPECT_FALSE(Owner->CallFunctionByNameWithArguments(TEXT("HandleEvent 1"), Output, nullptr));
}

TEST(Interfaces, NativeAndByContent)
{
	UObject* Owner = NewObject<UTestOwner>();
	ITestAnswers* Answers = Cast<ITestAnswers>(Owner);
	ASSERT_TRUE(Answers);
	EXPECT_EQ(Cast<UTestOwner>(Answers), Owner);
	EXPECT_TRUE(Owner->GetClass()->ImplementsInterface(UTestAnswers::StaticClass()));
	// The native answer adds Count to the question: 5 + 10.
	EXPECT_EQ(ITestAnswers::Execute_Answer(Owner, 5), 15);
	EXPECT_EQ(Cast<ITestAnswers>(static_cast<UObject*>(NewObject<UTestNode>())), nullptr);

	FContentClassBuilder Builder(MakeOuter(TEXT("/Game/Interfaces")), TEXT("Node_C"), UTestNode::StaticClass());
	Builder.AddInterface(UTestAnswers::StaticClass());
	UObject* Node = NewObject<UObject>(GetTransientPackage(), Builder.Finish());
	EXPECT_TRUE(Node->GetClass()->ImplementsInterface(UTestAnswers::StaticClass()));
	// The class implements the interface, but the object has no C++ base of that type, so there is
	// no native pointer to give. ImplementsInterface is the test that covers both kinds.
	EXPECT_EQ(Cast<ITestAnswers>(Node), nullptr);
}

TEST(Interfaces, EqualWhateverPointsToTheSameObject)
{
	// Two owners, so that each comparison below is seen both to succeed and to fail.
	UTestOwner* const Objects[] = { NewObject<UTestOwner>(), NewObject<UTestOwner>() };
	const TScriptInterface<ITestAnswers> Answers(Objects[0]);
	for (UTestOwner* const Object : Objects)
	{
		const bool bIsSame = Object == Objects[0];
		EXPECT_EQ(Answers == TScriptInterface<ITestAnswers>(Object), bIsSame);
		EXPECT_EQ(Answers == FScriptInterface(Object, static_cast<ITestAnswers*>(Object)), bIsSame);
		EXPECT_EQ(Answers == TObjectPtr<UObject>(Object), bIsSame);
		EXPECT_EQ(Answers == static_cast<UObject*>(Object), bIsSame);
		// The interface is a second base, so this pointer holds another address than the object
		// pointer, yet must compare equal.
		EXPECT_EQ(Answers == static_cast<ITestAnswers*>(Object), bIsSame);
	}
	EXPECT_TRUE(Answers != nullptr);
	EXPECT_TRUE(TScriptInterface<ITestAnswers>() == nullptr);
}

TEST(DynamicDelegates, CallLivingListenersOnce)
{
	FTestEvent Event;
	UTestOwner* First = NewObject<UTestOwner>();
	UTestOwner* Second = NewObject<UTestOwner>();
	Event.AddDynamic(First, &UTestOwner::HandleEvent);
	// First is already bound with this function, so nothing is added: one broadcast of 5 takes
	// Count from 10 to 15, not 20.
	Event.AddUniqueDynamic(First, &UTestOwner::HandleEvent);
	Event.AddDynamic(Second, &UTestOwner::HandleEvent);
	Event.Broadcast(5, Second);
	EXPECT_EQ(First->Count, 15);
	EXPECT_EQ(First->Title, Second->GetName());

	// The 15 expected below is from the first broadcast; as garbage, Second must no longer be
	// called.
	Second->MarkAsGarbage();
	Event.Broadcast(1, First);
	EXPECT_EQ(Second->Count, 15);
	Event.RemoveDynamic(First, &UTestOwner::HandleEvent);
	// Second was not removed by hand, but a listener that is garbage does not count as bound.
	EXPECT_FALSE(Event.IsBound());
}

TEST(Types, EnumerationsKnowTheirNames)
{
	const UEnum* Enum = StaticEnum<ETestMode>();
	EXPECT_EQ(Enum->GetNameByValue(4), FName(TEXT("ETestMode::Loud")));
	EXPECT_EQ(Enum->GetNameStringByValue(4), TEXT("Loud"));
	EXPECT_EQ(Enum->GetValueByName(TEXT("ETestMode::Loud")), 4);
	// The short name is found whatever its case, unlike the lookup by full name, which needs the
	// right enumeration in front.
	EXPECT_EQ(Enum->GetValueByNameString(TEXT("loud")), 4);
	EXPECT_EQ(Enum->GetValueByName(TEXT("EOther::Loud")), INDEX_NONE);
	// Quiet, Loud and the generated MAX entry. Indices run 0, 1, 2 although Loud has the value 4.
	EXPECT_EQ(Enum->NumEnums(), 3);
	EXPECT_EQ(Enum->GetNameStringByIndex(2), TEXT("ETestMode_MAX"));
	EXPECT_EQ(UEnum::GetValueAsString(ETestMode::Quiet), TEXT("ETestMode::Quiet"));
}

TEST(Types, AnOuterCanBeDemanded)
{
	UTestOwner* Owner = NewObject<UTestOwner>();
	// Within generates this accessor, which returns the outer already typed.
	EXPECT_EQ(NewObject<UTestLodger>(Owner)->GetOuterUTestOwner(), Owner);
}

TEST(Types, SubclassesAreListed)
{
	TArray<UClass*> Classes;
	GetDerivedClasses(UTestPart::StaticClass(), Classes);
	EXPECT_TRUE(Classes.Contains(UTestOtherPart::StaticClass()));
	// The class asked about is not listed among its own subclasses.
	EXPECT_FALSE(Classes.Contains(UTestPart::StaticClass()));
}
