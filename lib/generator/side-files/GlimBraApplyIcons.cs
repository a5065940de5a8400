using System;
using System.Collections.Generic;
using System.IO;
using System.Linq;
using System.Reflection;
using UnityEditor;
using UnityEngine;
#if UNITY_2021_2_OR_NEWER
using UnityEditor.Build;
#endif

/// <summary>
/// Assigns the exported icons to the player settings: once after each launch of the editor, and on demand through
/// Tools > GlimBra > Apply Exported Icons.
/// </summary>
[InitializeOnLoad]
public static class GlimBraApplyIcons
{
    private const string RanKey = "GlimBra.ApplyIcons.Ran";
    private const string RootFolder = "Assets/GlimBra/Icons";

    // Looked up by name, so that this script compiles in editors without iOS or Android support.
    private const string IosIconKinds = "UnityEditor.iOS.iOSPlatformIconKind";
    private const string AndroidIconKinds = "UnityEditor.Android.AndroidPlatformIconKind";

    static GlimBraApplyIcons()
    {
        EditorApplication.delayCall += ApplyOncePerLaunch;
    }

    [MenuItem("Tools/GlimBra/Apply Exported Icons")]
    public static void Apply()
    {
        if (!Directory.Exists(RootFolder))
        {
            return;
        }

        AssetDatabase.Refresh();
        ApplyStandaloneIcons();
        foreach (var kind in new[] { "Application", "Spotlight", "Settings", "Notification", "Marketing" })
        {
            ApplyPlatformIcons(Platform.Ios, IosIconKinds, kind, JoinPath(RootFolder, "iOS", kind));
        }
        foreach (var kind in new[] { "Legacy", "Round" })
        {
            ApplyPlatformIcons(Platform.Android, AndroidIconKinds, kind, JoinPath(RootFolder, "Android", kind));
        }
        ApplyAdaptiveIcons();
        AssetDatabase.SaveAssets();
        Debug.Log("GlimBra icons applied to Standalone, iOS, and Android player settings.");
    }

    private static void ApplyOncePerLaunch()
    {
        if (SessionState.GetBool(RanKey, false))
        {
            return;
        }

        SessionState.SetBool(RanKey, true);
        Apply();
    }

    private static void ApplyStandaloneIcons()
    {
        var textures = LoadTextures(JoinPath(RootFolder, "Standalone"));
        if (textures.Count == 0)
        {
            return;
        }

#if UNITY_2021_2_OR_NEWER
        var sizes = PlayerSettings.GetIconSizes(Platform.Standalone, IconKind.Application);
        var icons = sizes.Select(size => FindClosest(textures, size)).ToArray();
        PlayerSettings.SetIcons(Platform.Standalone, icons, IconKind.Application);
#else
        var sizes = PlayerSettings.GetIconSizesForTargetGroup(Platform.Standalone, IconKind.Application);
        var icons = sizes.Select(size => FindClosest(textures, size)).ToArray();
        PlayerSettings.SetIconsForTargetGroup(Platform.Standalone, icons, IconKind.Application);
#endif
    }

#if UNITY_2021_2_OR_NEWER
    private static void ApplyPlatformIcons(NamedBuildTarget target, string kinds, string kindName, string folder)
#else
    private static void ApplyPlatformIcons(BuildTargetGroup target, string kinds, string kindName, string folder)
#endif
    {
        var textures = LoadTextures(folder);
        var kind = FindIconKind(kinds, kindName);
        if (textures.Count == 0 || kind == null)
        {
            return;
        }

        var slots = PlayerSettings.GetPlatformIcons(target, kind);
        if (slots == null || slots.Length == 0)
        {
            return;
        }

        foreach (var slot in slots)
        {
            var texture = FindClosest(textures, Math.Max(slot.width, slot.height));
            if (texture != null)
            {
                slot.SetTexture(texture);
            }
        }
        PlayerSettings.SetPlatformIcons(target, kind, slots);
    }

    private static void ApplyAdaptiveIcons()
    {
        var kind = FindIconKind(AndroidIconKinds, "Adaptive");
        if (kind == null)
        {
            return;
        }

        var folder = JoinPath(RootFolder, "Android", "Adaptive");
        var foreground = LoadTexture(JoinPath(folder, "foreground.png"));
        var background = LoadTexture(JoinPath(folder, "background.png"));
        var monochrome = LoadTexture(JoinPath(folder, "monochrome.png"));
        var slots = PlayerSettings.GetPlatformIcons(Platform.Android, kind);
        if (foreground == null || background == null || slots == null || slots.Length == 0)
        {
            return;
        }

        foreach (var slot in slots)
        {
            var layers = new Texture2D[Math.Max(slot.maxLayerCount, 2)];
            layers[0] = background;
            layers[1] = foreground;
            if (layers.Length > 2)
            {
                layers[2] = monochrome != null ? monochrome : foreground;
            }
            slot.SetTextures(layers);
        }
        PlayerSettings.SetPlatformIcons(Platform.Android, kind, slots);
    }

    /// <summary>The textures of a folder by the larger of their width and height.</summary>
    private static SortedDictionary<int, Texture2D> LoadTextures(string folder)
    {
        var textures = new SortedDictionary<int, Texture2D>();
        if (!AssetDatabase.IsValidFolder(folder))
        {
            return textures;
        }

        foreach (var guid in AssetDatabase.FindAssets("t:Texture2D", new[] { folder }))
        {
            var texture = LoadTexture(AssetDatabase.GUIDToAssetPath(guid));
            if (texture != null)
            {
                textures[Math.Max(texture.width, texture.height)] = texture;
            }
        }
        return textures;
    }

    /// <summary>The texture with the pixels of its file: a default import scales them to powers of two.</summary>
    private static Texture2D LoadTexture(string path)
    {
        var importer = AssetImporter.GetAtPath(path) as TextureImporter;
        if (importer != null
            && (importer.npotScale != TextureImporterNPOTScale.None
                || importer.textureCompression != TextureImporterCompression.Uncompressed))
        {
            importer.npotScale = TextureImporterNPOTScale.None;
            importer.textureCompression = TextureImporterCompression.Uncompressed;
            importer.SaveAndReimport();
        }
        return AssetDatabase.LoadAssetAtPath<Texture2D>(path);
    }

    /// <summary>The texture of this size, else the next larger one, else the largest.</summary>
    private static Texture2D FindClosest(SortedDictionary<int, Texture2D> textures, int size)
    {
        foreach (var entry in textures)
        {
            if (entry.Key >= size)
            {
                return entry.Value;
            }
        }
        return textures.Count > 0 ? textures.Values.Last() : null;
    }

    private static PlatformIconKind FindIconKind(string typeName, string kindName)
    {
        const BindingFlags Flags = BindingFlags.Public | BindingFlags.Static;
        var type = AppDomain.CurrentDomain.GetAssemblies()
            .Select(assembly => assembly.GetType(typeName))
            .FirstOrDefault(candidate => candidate != null);
        if (type == null)
        {
            return null;
        }

        var field = type.GetField(kindName, Flags);
        var property = type.GetProperty(kindName, Flags);
        return (field != null ? field.GetValue(null) : property?.GetValue(null)) as PlatformIconKind;
    }

    private static string JoinPath(params string[] parts)
    {
        return string.Join("/", parts).Replace('\\', '/');
    }

    private static class Platform
    {
#if UNITY_2021_2_OR_NEWER
        public static readonly NamedBuildTarget Standalone = NamedBuildTarget.Standalone;
        public static readonly NamedBuildTarget Ios = NamedBuildTarget.iOS;
        public static readonly NamedBuildTarget Android = NamedBuildTarget.Android;
#else
        public const BuildTargetGroup Standalone = BuildTargetGroup.Standalone;
        public const BuildTargetGroup Ios = BuildTargetGroup.iOS;
        public const BuildTargetGroup Android = BuildTargetGroup.Android;
#endif
    }
}
