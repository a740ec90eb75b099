/*
 * Compares the generated descriptions of types with what the C++ compiler made of the same
 * declarations: places, sizes, flags, names and base classes. Then it calls functions through
 * those descriptions, with parameter blocks laid out by hand, and through the generated events,
 * remote calls, interface functions and delegates. Tests that need a UMarkup create their own,
 * since the calls change its state. One test builds a class at run time whose functions take the
 * place of the native answers.
 */
#include <gtest/gtest.h>

#include "Containers/StringConv.h"
#include "MarkupTypes.h"
#include "UObject/Class.h"
#include "UObject/ContentClass.h"
#include "UObject/NoExportTypes.h"
#include "UObject/Package.h"
#include "UObject/UObjectGlobals.h"
#include "UObject/UnrealType.h"

static UMarkup* MakeMarkup() { return NewObject<UMarkup>(GetTransientPackage()); }

/** Every member is found where the compiler put it, as the kind and with the flags that the markup says. */
TEST(GeneratedCode, DescribesMembers)
{
	struct FCase
	{
		const TCHAR* Name;
		const TCHAR* Kind;
		const void* Place; // in Object
		uint64 Flags; // that must be set
	};
	// The object must exist before the table, because the rows hold the addresses of its members.
	UMarkup* Object = MakeMarkup();
	const FCase Cases[] = {
		{ TEXT("Mode"), TEXT("EnumProperty"), &Object->Mode, CPF_Net | CPF_RepNotify | CPF_Edit | CPF_BlueprintVisible | CPF_BlueprintReadOnly },
		{ TEXT("Space"), TEXT("ByteProperty"), &Object->Space, 0 },
		{ TEXT("Speed"), TEXT("DoubleProperty"), &Object->Speed, CPF_Config | CPF_GlobalConfig },
		{ TEXT("Owned"), TEXT("ArrayProperty"), &Object->Owned, CPF_ContainsInstancedReference },
		{ TEXT("PerObject"), TEXT("MapProperty"), &Object->PerObject, CPF_Transient | CPF_DuplicateTransient },
		{ TEXT("Fixed"), TEXT("IntProperty"), &Object->Fixed, CPF_CustomSerialization },
		{ TEXT("Class"), TEXT("ClassProperty"), &Object->Class, 0 },
		{ TEXT("Soft"), TEXT("SoftObjectProperty"), &Object->Soft, 0 },
		{ TEXT("SoftClass"), TEXT("SoftClassProperty"), &Object->SoftClass, 0 },
		{ TEXT("Weak"), TEXT("WeakObjectProperty"), &Object->Weak, 0 },
		{ TEXT("Talker"), TEXT("InterfaceProperty"), &Object->Talker, 0 },
		{ TEXT("Perhaps"), TEXT("OptionalProperty"), &Object->Perhaps, 0 },
		{ TEXT("Tags"), TEXT("SetProperty"), &Object->Tags, 0 },
		{ TEXT("Question"), TEXT("DelegateProperty"), &Object->Question, 0 },
		{ TEXT("OnAgain"), TEXT("MulticastInlineDelegateProperty"), &Object->OnAgain, 0 },
		{ TEXT("OnScoped"), TEXT("MulticastInlineDelegateProperty"), &Object->OnScoped, CPF_BlueprintAssignable },
		{ TEXT("AnyClass"), TEXT("ClassProperty"), &Object->AnyClass, 0 },
	};
	const UClass* Class = UMarkup::StaticClass();
	for (const FCase& Case : Cases)
	{
		const FProperty* Property = Class->FindPropertyByName(Case.Name);
		// Ends the test here if the member is missing, as the next lines use the pointer.
		ASSERT_TRUE(Property) << TCHAR_TO_UTF8(Case.Name);
		EXPECT_EQ(Property->GetID().ToString(), FString(Case.Kind)) << TCHAR_TO_UTF8(Case.Name);
		// The address computed from the described offset must be the one that the compiler uses,
		// or reads and writes by description would hit other members.
		EXPECT_EQ(Property->ContainerPtrToValuePtr<void>(Object), Case.Place) << TCHAR_TO_UTF8(Case.Name);
		// Holds for any property if Flags is 0, so such rows check only the kind and the place.
		EXPECT_TRUE(Property->HasAllPropertyFlags(Case.Flags)) << TCHAR_TO_UTF8(Case.Name);
	}
	EXPECT_EQ(Class->FindPropertyByName(TEXT("Fixed"))->ArrayDim, 4);
	EXPECT_EQ(Class->FindPropertyByName(TEXT("Mode"))->RepNotifyFunc, FName(TEXT("OnRep_Mode")));
	EXPECT_FALSE(Class->FindPropertyByName(TEXT("OnlyInTheEditor")));
	EXPECT_FALSE(Class->FindPropertyByName(TEXT("Shouted")));
	const FProperty* Secret = Class->FindPropertyByName(TEXT("Secret")); // private
	// C++ access rules keep the test from naming this member, so it is read through its described
	// offset. Finding the expected 42 there takes the place of the address check above.
	EXPECT_EQ(*Secret->ContainerPtrToValuePtr<int32>(Object), 42);
}

TEST(GeneratedCode, DescribesStructures)
{
	const UScriptStruct* Struct = FMarkupBigItem::StaticStruct();
	EXPECT_EQ(Struct->GetName(), TEXT("MarkupBigItem"));
	EXPECT_EQ(Struct->GetSuperStruct(), FMarkupItem::StaticStruct());
	// The size includes the base structure and any padding, as containers and parameter blocks
	// rely on it to step over a value.
	EXPECT_EQ(Struct->GetStructureSize(), int32(sizeof(FMarkupBigItem)));

	FMarkupBigItem Item;
	const FBoolProperty* First = CastField<FBoolProperty>(Struct->FindPropertyByName(TEXT("bFirst")));
	const FBoolProperty* Second = CastField<FBoolProperty>(Struct->FindPropertyByName(TEXT("bSecond")));
	// CastField gives null for a missing member as well as for one of another kind.
	ASSERT_TRUE(First && Second);
	// Writes one flag by description and then reads both in C++. A wrong place or bit would change
	// bFirst or leave bSecond unset.
	Second->SetPropertyValue_InContainer(&Item, true);
	EXPECT_FALSE(Item.bFirst);
	EXPECT_TRUE(Item.bSecond);
	EXPECT_FALSE(First->GetPropertyValue_InContainer(&Item));

	const FProperty* Old = Struct->FindPropertyByName(TEXT("Hidden"));
	ASSERT_TRUE(Old);
	EXPECT_TRUE(Old->HasAnyPropertyFlags(CPF_Deprecated));
	EXPECT_TRUE(Struct->FindPropertyByName(TEXT("Names"))->HasAnyPropertyFlags(CPF_RepSkip));
	EXPECT_EQ(Struct->FindPropertyByName(TEXT("Count"))->GetMetaData(TEXT("Category")), TEXT("Items|All"));

	// A structure of Core has no member functions for this.
	EXPECT_EQ(TBaseStructure<FVector>::Get()->GetName(), TEXT("Vector"));
}

TEST(GeneratedCode, DescribesEnumerations)
{
	const UEnum* Mode = StaticEnum<EMarkupMode>();
	// The names of a scoped enumeration carry its own name in front, while those of the plain one
	// below do not. The search by text also takes the short form, as the next line shows with
	// Fast.
	EXPECT_EQ(Mode->GetNameByValue(6), FName(TEXT("EMarkupMode::Faster")));
	EXPECT_EQ(Mode->GetValueByNameString(TEXT("Fast")), 5);
	EXPECT_EQ(Mode->GetDisplayNameTextByValue(0).ToString(), TEXT("Slow, \"very\""));
	EXPECT_EQ(StaticEnum<EMarkupPlain>()->GetNameByValue(2), FName(TEXT("MP_Two")));
	EXPECT_EQ(StaticEnum<EMarkupSpace::Type>()->GetValueByNameString(TEXT("Local")), -1);
}

TEST(GeneratedCode, DescribesClasses)
{
	const UClass* Class = UMarkup::StaticClass();
	EXPECT_EQ(Class->GetPathName(), TEXT("/Script/TestHeaderTool.Markup"));
	EXPECT_EQ(Class->GetSuperClass(), UMarkupBase::StaticClass());
	EXPECT_TRUE(UMarkupBase::StaticClass()->HasAnyClassFlags(CLASS_Abstract));
	EXPECT_FALSE(Class->HasAnyClassFlags(CLASS_Abstract));
	EXPECT_EQ(Class->GetConfigName(), TEXT("Markup"));
	EXPECT_EQ(UMarkupBase::StaticClass()->GetMetaData(TEXT("ToolTip")), TEXT("One line"));
	EXPECT_TRUE(Class->ImplementsInterface(UMarkupTalker::StaticClass()));

	UMarkup* Object = MakeMarkup();
	// The interface is a base of its own within the object and usually has another address than
	// the object. The cast lets the compiler say where it is, and the next line goes back the
	// other way.
	EXPECT_EQ(Object->GetNativeInterfaceAddress(UMarkupTalker::StaticClass()), static_cast<IMarkupTalker*>(Object));
	EXPECT_EQ(static_cast<IMarkupTalker*>(Object)->_getUObject(), Object);
}

/** Functions are called by their description, with a block of parameters. */
TEST(GeneratedCode, CallsFunctions)
{
	UMarkup* Object = MakeMarkup();

	// Laid out like the block that ProcessEvent expects: the parameters in their declared order,
	// then the return value.
	struct
	{
		UObject* Object = nullptr;
		int32 Count = 4;
		FString Name = TEXT("Plate");
		float Scale = 1.5f;
		FMarkupItem ReturnValue;
	} Make;
	UFunction* Function = Object->FindFunctionChecked(TEXT("Make"));
	// Must hold before the call, since ProcessEvent reads and writes this memory by the described
	// offsets and a block of another size would be overrun or misread.
	ASSERT_EQ(Function->ParmsSize, sizeof(Make));
	EXPECT_TRUE(Function->HasAllFunctionFlags(FUNC_Static | FUNC_BlueprintCallable | FUNC_Public));
	EXPECT_EQ(Function->GetMetaData(TEXT("CPP_Default_Scale")), TEXT("1.5"));
	Object->ProcessEvent(Function, &Make);
	// Count 4 and Scale 1.5 give 6.
	EXPECT_EQ(Make.ReturnValue.Count, 6);
	EXPECT_EQ(Make.ReturnValue.Names, TArray<FName>{ TEXT("Plate") });

	// An event without a body in content runs the native one, with the caller's own values.
	TArray<FMarkupItem> Items;
	UMarkup* Other = nullptr;
	// Items and Other are passed by reference and keep what the call wrote. The second call
	// therefore starts from other input and answers differently, and after both there are two
	// items.
	EXPECT_FALSE(Object->Decide(Make.ReturnValue, Items, Other));
	EXPECT_TRUE(Object->Decide(Make.ReturnValue, Items, Other));
	EXPECT_EQ(Items.Num(), 2);
	EXPECT_EQ(Other, Object);
	EXPECT_EQ(Object->Answer(TEXT("Anything")), 0);

	// The same event by its description: what it wrote to its references comes back in the block.
	struct
	{
		FMarkupItem Item;
		TArray<FMarkupItem> Items;
		UMarkup* OutOther = nullptr;
		// Starts as true, so the false expected below must have been written by the call.
		bool ReturnValue = true;
	} Decide;
	Object->ProcessEvent(Object->FindFunctionChecked(TEXT("Decide")), &Decide);
	EXPECT_EQ(Decide.Items.Num(), 1);
	EXPECT_EQ(Decide.OutOther, Object);
	EXPECT_FALSE(Decide.ReturnValue);
}

/** Without a world to travel through, remote calls run at once. */
TEST(GeneratedCode, RunsRemoteCallsLocally)
{
	UMarkup* Object = MakeMarkup();
	const UFunction* Function = Object->FindFunctionChecked(TEXT("Server_Set"));
	EXPECT_TRUE(Function->HasAllFunctionFlags(FUNC_Net | FUNC_NetServer | FUNC_NetReliable | FUNC_NetValidate));
	Object->Server_Set(7, TArray<FMarkupItem>{ FMarkupItem(), FMarkupItem() });
	// The 7 and the two items give 9. The next call adds one to the same object, so the order of
	// these lines matters.
	EXPECT_EQ(Object->GetSecret(), 9);
	Object->Multicast_Nothing();
	EXPECT_EQ(Object->GetSecret(), 10);
}

TEST(GeneratedCode, CallsInterfaces)
{
	UMarkup* Object = MakeMarkup();
	TArray<int32> Lengths;
	EXPECT_EQ(IMarkupTalker::Execute_Talk(Object, TEXT("hello"), Lengths), 1);
	// The length of hello, written by the call to the caller's own array.
	EXPECT_EQ(Lengths, TArray<int32>{ 5 });
	EXPECT_FALSE(IMarkupTalker::Execute_Listen(Object, nullptr));
	EXPECT_EQ(IMarkupTalker::Execute_Talk(UMarkup::StaticClass(), TEXT("hello"), Lengths), 0); // implements nothing
}

/** The caller sees what content's answer returned and wrote to its references. */
TEST(GeneratedCode, AsksContentFirst)
{
	// Builds a class derived from UMarkup. Functions have to be added before Finish, which returns
	// the class that objects can be made from.
	FContentClassBuilder Builder(CreatePackage(TEXT("/Game/Markup")), TEXT("Answering_C"), UMarkup::StaticClass());
	FString Error;
	// Each function has the name of the event that it answers, and its body is taken from the
	// function of the same name in MarkupAnswers.
	for (const TCHAR* Event : { TEXT("Decide"), TEXT("Answer"), TEXT("Talk") })
	{
		EXPECT_TRUE(Builder.AddFunction(Event, FString(TEXT("/Script/TestHeaderTool.MarkupAnswers:")) + Event, Error)) << TCHAR_TO_UTF8(*Error);
	}
	UMarkup* Object = NewObject<UMarkup>(GetTransientPackage(), Builder.Finish());

	FMarkupItem Item;
	Item.Count = 3;
	TArray<FMarkupItem> Items{ Item };
	// Set to something, and Items filled with one element, so the null and the empty list expected
	// below can only come from the call.
	UMarkup* Other = Object;
	EXPECT_TRUE(Object->Decide(Item, Items, Other));
	EXPECT_EQ(Items.Num(), 0);
	EXPECT_FALSE(Other);
	EXPECT_EQ(Object->Answer(TEXT("Anything")), 42);

	TArray<int32> Lengths{ 1 };
	EXPECT_EQ(IMarkupTalker::Execute_Talk(Object, TEXT("hello"), Lengths), 99);
	// The 1 is still there, so the answer received the caller's values and added to them. The
	// outer parentheses keep the macro from taking the comma in the list as its own.
	EXPECT_EQ(Lengths, (TArray<int32>{ 1, -1 }));
}

TEST(GeneratedCode, CallsDelegates)
{
	UMarkup* Object = MakeMarkup();
	// The binding goes by the name of the function, so HandleScoped must have a description.
	Object->OnScoped.AddDynamic(Object, &UMarkup::HandleScoped);
	Object->OnScoped.Broadcast(77);
	EXPECT_EQ(Object->GetSecret(), 77);

	// Asks for the common base of multicast delegate properties, not for the inline kind that
	// DescribesMembers names.
	const FMulticastDelegateProperty* Property = CastField<FMulticastDelegateProperty>(UMarkup::StaticClass()->FindPropertyByName(TEXT("OnScoped")));
	ASSERT_TRUE(Property && Property->SignatureFunction);
	// The signature is a function description of its own, named after the delegate with this
	// ending. Its single parameter is the value passed to Broadcast.
	EXPECT_EQ(Property->SignatureFunction->GetName(), TEXT("OnScoped__DelegateSignature"));
	EXPECT_EQ(Property->SignatureFunction->NumParms, 1);
}
