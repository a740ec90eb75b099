#pragma once

// Declares the most common classes, for headers that only need pointers to them.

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
