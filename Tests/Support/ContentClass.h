#pragma once

#include "UObject/ContentClass.h"
#include "UObject/Package.h"
#include "UObject/UObjectHash.h"

#include <gtest/gtest.h>

/** An event, and the path of the static native function that answers it. */
struct FContentAnswer
{
	const TCHAR* Event;
	const TCHAR* Body;
};

/** Makes a content class that answers events of its parent. It stays for the rest of the process. */
inline UClass* MakeContentClass(
	const TCHAR* Name, UClass* Parent, std::initializer_list<FContentAnswer> Answers, UClass* MetaClass = UContentClass::StaticClass())
{
	const FString PackageName = FString(TEXT("/TestClasses/")) + Name;
	if (UClass* const Existing = FindObject<UClass>(FindPackage(nullptr, *PackageName), Name))
	{
		return Existing;
	}
	FContentClassBuilder Builder(CreatePackage(*PackageName), Name, Parent, MetaClass);
	for (const FContentAnswer& Answer : Answers)
	{
		FString Error;
		EXPECT_TRUE(Builder.AddFunction(Answer.Event, Answer.Body, Error)) << testing::PrintToString(Error);
	}
	UClass* const Class = Builder.Finish();
	Class->AddToRoot();
	return Class;
}

/** Returns the loaded classes of the content that derive from a class and are not abstract, sorted by path, and keeps them from being collected. */
inline TArray<UClass*> GetContentClasses(UClass* Base)
{
	TArray<UClass*> Classes;
	GetDerivedClasses(Base, Classes);
	Classes.RemoveAll([](const UClass* Class) { return Class->HasAnyClassFlags(CLASS_Abstract) || !Class->GetPathName().StartsWith(TEXT("/Game/")); });
	Classes.Sort([](const UClass& A, const UClass& B) { return A.GetPathName() < B.GetPathName(); });
	for (UClass* const Class : Classes)
	{
		Class->AddToRoot();
	}
	return Classes;
}
