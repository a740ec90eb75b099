#pragma once

// The classes that headers name most, for those who only point to them.

class UObject;
class UField;
class UStruct;
class UScriptStruct;
class UFunction;
class UClass;
class UEnum;
class UPackage;
class UInterface;
class FField;
class FProperty;
class FArchive;
struct FWeakObjectPtr;
struct FFrame;
